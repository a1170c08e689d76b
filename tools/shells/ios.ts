import { writeFileSync } from 'node:fs'
import { drawPictures, edit } from './project.ts'

interface IosApp {
  readonly versionName: string
  readonly versionCode: string
  /** Links to this host open the app. */
  readonly webHost: string
  /** Who signs it; without one Xcode asks. */
  readonly team?: string | undefined
}

const plist = (entries: string) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
${entries}
</dict>
</plist>
`

const rights = (webHost: string) => `	<key>aps-environment</key>
	<string>development</string>
	<key>com.apple.developer.applesignin</key>
	<array><string>Default</string></array>
	<key>com.apple.developer.associated-domains</key>
	<array><string>applinks:${webHost}</string></array>`

const facts = `<key>CFBundleLocalizations</key>
	<array>
		<string>en</string>
		<string>ja</string>
		<string>ko</string>
		<string>zh-Hans</string>
		<string>zh-Hant</string>
	</array>
	<key>NSCameraUsageDescription</key>
	<string>Takes the pictures that you choose to add.</string>
	<key>NSPhotoLibraryAddUsageDescription</key>
	<string>Keeps the pictures that you save.</string>
	`

/** Hands the token for notifications on to whoever waits for it. */
const pushToken = `func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    `

export async function completeIos(project: string, { versionName, versionCode, webHost, team }: IosApp) {
  writeFileSync(`${project}/App/App.entitlements`, plist(rights(webHost)))
  edit(`${project}/App/Info.plist`, [['<key>LSRequiresIPhoneOS</key>', `${facts}<key>LSRequiresIPhoneOS</key>`]])
  const beginning = 'func applicationWillResignActive('
  edit(`${project}/App/AppDelegate.swift`, [[beginning, pushToken + beginning]])
  const signing = 'CODE_SIGN_STYLE = Automatic;'
  const signer = team ? ` DEVELOPMENT_TEAM = ${team};` : ''
  edit(`${project}/App.xcodeproj/project.pbxproj`, [
    [signing, `${signing} CODE_SIGN_ENTITLEMENTS = App/App.entitlements;${signer}`],
    ['MARKETING_VERSION = 1.0;', `MARKETING_VERSION = ${versionName};`],
    ['CURRENT_PROJECT_VERSION = 1;', `CURRENT_PROJECT_VERSION = ${versionCode};`],
    // The first WebKit that knows all the page is written in.
    ['IPHONEOS_DEPLOYMENT_TARGET = 15.0;', 'IPHONEOS_DEPLOYMENT_TARGET = 16.4;'],
  ])
  await drawPictures(`${project}/App/Assets.xcassets`)
}
