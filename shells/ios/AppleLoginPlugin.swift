import AuthenticationServices
import Capacitor

/// Lets the player sign in with their Apple account.
@objc(AppleLoginPlugin)
public class AppleLoginPlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "AppleLoginPlugin"
    public let jsName = "net.kaloran.app/apple_login"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "signIn", returnType: CAPPluginReturnPromise)
    ]

    private var asked: CAPPluginCall?

    @objc func signIn(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            self.asked?.reject("Asked anew", "CANCELED")
            self.asked = call
            let request = ASAuthorizationAppleIDProvider().createRequest()
            request.requestedScopes = [.fullName, .email]
            request.nonce = call.getString("nonce")
            let controller = ASAuthorizationController(authorizationRequests: [request])
            controller.delegate = self
            controller.presentationContextProvider = self
            controller.performRequests()
        }
    }
}

extension AppleLoginPlugin: ASAuthorizationControllerDelegate, ASAuthorizationControllerPresentationContextProviding {
    public func presentationAnchor(for controller: ASAuthorizationController) -> ASPresentationAnchor {
        bridge?.viewController?.view.window ?? ASPresentationAnchor()
    }

    public func authorizationController(
        controller: ASAuthorizationController, didCompleteWithAuthorization authorization: ASAuthorization
    ) {
        let account = authorization.credential as? ASAuthorizationAppleIDCredential
        asked?.resolve(["value": [
            "identityToken": text(account?.identityToken),
            "authorizationCode": text(account?.authorizationCode),
            "displayName": account?.fullName.map { PersonNameComponentsFormatter().string(from: $0) } ?? ""
        ]])
        asked = nil
    }

    public func authorizationController(controller: ASAuthorizationController, didCompleteWithError error: Error) {
        let isCanceled = (error as? ASAuthorizationError)?.code == .canceled
        asked?.reject(error.localizedDescription, isCanceled ? "CANCELED" : "FAILED", error)
        asked = nil
    }

    private func text(_ data: Data?) -> String {
        data.flatMap { String(data: $0, encoding: .utf8) } ?? ""
    }
}
