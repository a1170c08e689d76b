import { copyFileSync, existsSync } from 'node:fs'
import { appLinkPaths } from '#core/net/web-origin.ts'
import { drawPictures, edit } from './project.ts'

interface AndroidApp {
  readonly versionName: string
  readonly versionCode: string
  /** Links to this host open the app. */
  readonly webHost: string
  /** As an app from the website does; Google Play takes none that may. */
  readonly installsUpdates: boolean
}

const push = 'shells/google-services.json'

export async function completeAndroid(
  project: string,
  { versionName, versionCode, webHost, installsUpdates }: AndroidApp,
) {
  const launcher = `<category android:name="android.intent.category.LAUNCHER" />
            </intent-filter>`
  const paths = appLinkPaths.map((path) => `<data android:pathPrefix="${path}" />`)
  const links = `
            <intent-filter android:autoVerify="true">
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="https" android:host="${webHost}" />
                ${paths.join('\n                ')}
            </intent-filter>`
  const internet = '<uses-permission android:name="android.permission.INTERNET" />'
  const install = '\n    <uses-permission android:name="android.permission.REQUEST_INSTALL_PACKAGES" />'
  edit(`${project}/app/src/main/AndroidManifest.xml`, [
    [launcher, launcher + links],
    [internet, internet + (installsUpdates ? install : '')],
    // The way into an account stays on this phone.
    ['android:allowBackup="true"', 'android:allowBackup="false"'],
  ])
  edit(`${project}/app/build.gradle`, [
    ['versionCode 1', `versionCode ${versionCode}`],
    ['versionName "1.0"', `versionName "${versionName}"`],
  ])
  edit(`${project}/app/src/main/res/values/ic_launcher_background.xml`, [['#FFFFFF', '#efc88a']])
  if (existsSync(push)) copyFileSync(push, `${project}/app/google-services.json`)
  await drawPictures(`${project}/app/src/main/res`)
}
