import Capacitor
import Foundation
import os

/// Whether the engine could run on this device now.
@objc(PracticeDevicePlugin)
public class PracticeDevicePlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "PracticeDevicePlugin"
    public let jsName = "net.kaloran.app/ai_practice_device"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "getEligibilityState", returnType: CAPPluginReturnPromise)
    ]

    @objc func getEligibilityState(_ call: CAPPluginCall) {
        call.resolve(["value": [
            "supported": true,
            "supportedAbis": ["arm64"],
            "powerSaveMode": ProcessInfo.processInfo.isLowPowerModeEnabled,
            "thermalStatus": heat,
            "availableMemoryBytes": os_proc_available_memory(),
            "lowMemory": false
        ] as [String: Any]])
    }

    /// On Android's scale, where the system slows the processor down from 3 on.
    private var heat: Int {
        switch ProcessInfo.processInfo.thermalState {
        case .nominal: return 0
        case .fair: return 1
        case .serious: return 3
        default: return 4
        }
    }
}
