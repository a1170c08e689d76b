import AVFoundation
import Capacitor
import ImageIO
import UIKit

/// Photos in formats that the web view lacks, and what the player allows the camera.
@objc(PhotoPlugin)
public class PhotoPlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "PhotoPlugin"
    public let jsName = "net.kaloran.app/photo_image_codec"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "checkCamera", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "openSettings", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "inspect", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "decode", returnType: CAPPluginReturnPromise)
    ]

    @objc func checkCamera(_ call: CAPPluginCall) {
        let status = AVCaptureDevice.authorizationStatus(for: .video)
        let isRefused = status == .denied || status == .restricted
        if isRefused { call.reject("The camera is not allowed", "camera_access_denied") } else { call.resolve() }
    }

    @objc func openSettings(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            if let settings = URL(string: UIApplication.openSettingsURLString) { UIApplication.shared.open(settings) }
            call.resolve()
        }
    }

    @objc func inspect(_ call: CAPPluginCall) {
        guard let source = photo(in: call),
              let facts = CGImageSourceCopyPropertiesAtIndex(source, 0, nil) as? [CFString: Any] else {
            return call.reject("No photo")
        }
        let formats = ["public.heic": "HEIC", "public.heif": "HEIC", "public.jpeg": "JPEG", "public.png": "PNG"]
        let type = CGImageSourceGetType(source) as String? ?? ""
        call.resolve(["value": [
            "format": formats[type] ?? type,
            "width": facts[kCGImagePropertyPixelWidth] as? Int ?? 0,
            "height": facts[kCGImagePropertyPixelHeight] as? Int ?? 0
        ] as [String: Any]])
    }

    /// A thumbnail is turned as the camera was held, and never unpacked in full size.
    @objc func decode(_ call: CAPPluginCall) {
        let wishes: [CFString: Any] = [
            kCGImageSourceCreateThumbnailFromImageAlways: true,
            kCGImageSourceCreateThumbnailWithTransform: true,
            kCGImageSourceThumbnailMaxPixelSize: call.getInt("maximumLongEdge") ?? 2048
        ]
        guard let source = photo(in: call),
              let upright = CGImageSourceCreateThumbnailAtIndex(source, 0, wishes as CFDictionary),
              let jpeg = UIImage(cgImage: upright).jpegData(compressionQuality: 0.9) else {
            return call.reject("No photo")
        }
        call.resolve(["value": [
            "base64": jpeg.base64EncodedString(),
            "width": upright.width,
            "height": upright.height,
            "orientationNormalized": true
        ] as [String: Any]])
    }

    private func photo(in call: CAPPluginCall) -> CGImageSource? {
        guard let bytes = Data(base64Encoded: call.getString("base64") ?? "") else { return nil }
        return CGImageSourceCreateWithData(bytes as CFData, nil)
    }
}
