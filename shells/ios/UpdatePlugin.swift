import Capacitor
import UIKit

/// Which build this is, and the way to a newer one.
@objc(UpdatePlugin)
public class UpdatePlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "UpdatePlugin"
    public let jsName = "net.kaloran.app/update"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "getDistributionInfo", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "openAppStore", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "openTestFlight", returnType: CAPPluginReturnPromise)
    ]

    @objc func getDistributionInfo(_ call: CAPPluginCall) {
        let app = Bundle.main.infoDictionary ?? [:]
        call.resolve(["value": [
            "channel": Installation.channel,
            "isTestFlight": Installation.isTestFlight,
            "versionCode": Int(app["CFBundleVersion"] as? String ?? "") ?? 0,
            "versionName": app["CFBundleShortVersionString"] as? String ?? "",
            "supportedAbis": ["arm64"]
        ] as [String: Any]])
    }

    @objc func openAppStore(_ call: CAPPluginCall) {
        open("itms-apps://apps.apple.com/app/id\(call.getString("appStoreId") ?? "")", for: call)
    }

    @objc func openTestFlight(_ call: CAPPluginCall) {
        open("itms-beta://", for: call)
    }

    private func open(_ address: String, for call: CAPPluginCall) {
        guard let url = URL(string: address) else {
            call.reject("No address: \(address)", "INVALID")
            return
        }
        DispatchQueue.main.async {
            UIApplication.shared.open(url, options: [:]) { isOpen in
                if isOpen { call.resolve() } else { call.reject("Nothing opens \(address)", "NOT_OPENED") }
            }
        }
    }
}
