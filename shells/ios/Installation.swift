import Foundation

/// How this app came onto the device.
enum Installation {
    #if DEBUG
    static let isDevelopment = true
    #else
    static let isDevelopment = false
    #endif

    static let channel = isDevelopment ? "INTERNAL" : "APP_STORE"

    static var isTestFlight: Bool {
        !isDevelopment && Bundle.main.appStoreReceiptURL?.lastPathComponent == "sandboxReceipt"
    }
}
