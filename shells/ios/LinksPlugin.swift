import Capacitor
import Foundation

/// The links that brought somebody here. Each is handed over once.
@objc(LinksPlugin)
public class LinksPlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "LinksPlugin"
    public let jsName = "net.kaloran.app/app_link"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "takePendingLink", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "takePendingInviteLink", returnType: CAPPluginReturnPromise)
    ]

    private var link: String?
    private var invitation: String?

    override public func load() {
        NotificationCenter.default.addObserver(
            self, selector: #selector(keep), name: .capacitorOpenUniversalLink, object: nil)
    }

    @objc private func keep(_ notification: Notification) {
        guard let arrival = notification.object as? [String: Any?], let url = arrival["url"] as? URL else { return }
        if url.path.hasPrefix("/i/") { invitation = url.absoluteString } else { link = url.absoluteString }
        notifyListeners("call", data: ["method": "arrived"])
    }

    @objc func takePendingLink(_ call: CAPPluginCall) {
        answer(call, link)
        link = nil
    }

    @objc func takePendingInviteLink(_ call: CAPPluginCall) {
        answer(call, invitation)
        invitation = nil
    }

    private func answer(_ call: CAPPluginCall, _ address: String?) {
        if let address { call.resolve(["value": address]) } else { call.resolve() }
    }
}
