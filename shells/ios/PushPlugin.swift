import Capacitor
import UIKit
import UserNotifications

/// Notifications by Apple's service.
@objc(PushPlugin)
public class PushPlugin: CAPPlugin, CAPBridgedPlugin, NotificationHandlerProtocol {
    public let identifier = "PushPlugin"
    public let jsName = "net.kaloran.app/push"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "getState", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "activateAuthorized", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "requestPermission", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "disable", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "openSettings", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "takePendingAction", returnType: CAPPluginReturnPromise)
    ]

    private var token = ""
    private var tapped: [String: Any]?

    override public func load() {
        bridge?.notificationRouter.pushNotificationHandler = self
        NotificationCenter.default.addObserver(
            self, selector: #selector(keepToken), name: .capacitorDidRegisterForRemoteNotifications, object: nil)
    }

    @objc private func keepToken(_ notification: Notification) {
        guard let data = notification.object as? Data else { return }
        token = data.map { String(format: "%02x", $0) }.joined()
        tell("TOKEN_CHANGED")
    }

    private func tell(_ change: String) {
        notifyListeners("call", data: ["method": "stateChanged", "payload": change])
    }

    /// While the app is open it shows by itself that there is something new.
    public func willPresent(notification: UNNotification) -> UNNotificationPresentationOptions {
        tell("INBOX_INVALIDATED")
        return []
    }

    public func didReceive(response: UNNotificationResponse) {
        let message = response.notification.request.content.userInfo
        guard let type = message["type"] as? String else { return }
        tapped = ["type": type, "entityId": message["entityId"] as? String ?? ""]
        notifyListeners("call", data: ["method": "tapped"])
    }

    @objc func getState(_ call: CAPPluginCall) {
        answerState(call)
    }

    /// The token comes later, and is told as a change.
    @objc func activateAuthorized(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            UIApplication.shared.registerForRemoteNotifications()
            self.answerState(call)
        }
    }

    @objc func requestPermission(_ call: CAPPluginCall) {
        UNUserNotificationCenter.current().requestAuthorization(options: [.alert, .badge, .sound]) { _, _ in
            self.answerState(call)
        }
    }

    @objc func disable(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            UIApplication.shared.unregisterForRemoteNotifications()
            self.token = ""
            call.resolve()
        }
    }

    @objc func openSettings(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            if let settings = URL(string: UIApplication.openSettingsURLString) { UIApplication.shared.open(settings) }
            call.resolve()
        }
    }

    @objc func takePendingAction(_ call: CAPPluginCall) {
        if let action = tapped { call.resolve(["value": action]) } else { call.resolve() }
        tapped = nil
    }

    private func answerState(_ call: CAPPluginCall) {
        UNUserNotificationCenter.current().getNotificationSettings { settings in
            call.resolve(["value": [
                "supported": true,
                "provider": "APNS",
                "environment": Installation.isDevelopment ? "DEVELOPMENT" : "PRODUCTION",
                "distributionChannel": Installation.channel,
                "authorizationStatus": Self.name(of: settings.authorizationStatus),
                "token": self.token
            ] as [String: Any]])
        }
    }

    private static func name(of status: UNAuthorizationStatus) -> String {
        switch status {
        case .authorized, .ephemeral: return "AUTHORIZED"
        case .provisional: return "PROVISIONAL"
        case .notDetermined: return "NOT_DETERMINED"
        default: return "DENIED"
        }
    }
}
