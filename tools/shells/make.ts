// Makes a phone app: builds its page, has Capacitor make the platform's project anew, and adds what is ours.
import { spawnSync } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { build } from 'vite'
import { builtInClientVersion } from '#core/net/client-identity.ts'
import { resolveWebOrigin } from '#core/net/web-origin.ts'
import { completeAndroid } from './android.ts'
import { completeIos } from './ios.ts'

const capacitor = '@capacitor/cli@8.7.1'

function stop(why: string): never {
  console.error(why)
  process.exit(1)
}

function run(command: string, args: string[], cwd = '.') {
  const { status, error } = spawnSync(command, args, { cwd, stdio: 'inherit', shell: process.platform === 'win32' })
  if (error) console.error(error.message)
  return status === 0
}

const [platform, purpose] = process.argv.slice(2)
const { VITE_API_ORIGIN: apiOrigin = '', VITE_WEB_ORIGIN: webOrigin = '', APPLE_TEAM: team } = process.env
if (!apiOrigin.startsWith('https://')) stop('Set VITE_API_ORIGIN to the https address of the server that the app calls')
if (Number(process.versions.node.split('.')[0]) < 22) stop('Capacitor needs Node.js 22 or newer')

const [versionName = '', versionCode = ''] = builtInClientVersion.split('+')
const webHost = new URL(resolveWebOrigin(apiOrigin, { webOrigin, fallbackWebOrigin: apiOrigin })).hostname
const app = { versionName, versionCode, webHost }

await build({ mode: 'shell', logLevel: 'warn', build: { outDir: 'build/page', emptyOutDir: true } })
rmSync(`build/${platform}`, { recursive: true, force: true })
if (!run('npx', ['--yes', capacitor, 'add', platform!])) stop('Capacitor could not make the project')

if (platform === 'android') {
  await completeAndroid('build/android', { ...app, installsUpdates: purpose === 'website' })
  // Gradle would fetch itself first, and only then miss what Android Studio brings.
  const hasTools = process.env.ANDROID_HOME || existsSync('build/android/local.properties')
  const gradle = process.platform === 'win32' ? 'gradlew.bat' : './gradlew'
  if (!hasTools || !run(gradle, ['assembleDebug'], 'build/android'))
    stop('The project is in build/android; Android Studio builds it')
  console.log('The app is build/android/app/build/outputs/apk/debug/app-debug.apk')
} else {
  await completeIos('build/ios/App', { ...app, team })
  const simulator = ['-sdk', 'iphonesimulator', '-destination', 'generic/platform=iOS Simulator']
  const project = ['-project', 'App.xcodeproj', '-scheme', 'App', '-derivedDataPath', 'output']
  if (!run('xcodebuild', [...project, ...simulator, 'build'], 'build/ios/App'))
    stop('The project is build/ios/App/App.xcodeproj; Xcode builds it')
  console.log('The app for the simulator is build/ios/App/output/Build/Products/Debug-iphonesimulator/App.app')
}
