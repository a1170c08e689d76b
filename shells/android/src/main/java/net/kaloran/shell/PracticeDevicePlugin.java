package net.kaloran.shell;

import android.app.ActivityManager;
import android.os.Build;
import android.os.PowerManager;
import com.getcapacitor.JSArray;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.util.Arrays;

/** Whether the engine could run on this device now. */
@CapacitorPlugin(name = "net.kaloran.app/ai_practice_device")
public class PracticeDevicePlugin extends Plugin {

    @PluginMethod
    public void getEligibilityState(PluginCall call) {
        PowerManager power = getContext().getSystemService(PowerManager.class);
        ActivityManager.MemoryInfo memory = new ActivityManager.MemoryInfo();
        getContext().getSystemService(ActivityManager.class).getMemoryInfo(memory);
        // 3 is "severe" on Android's scale: from there on the system slows the processor down.
        int heat = Build.VERSION.SDK_INT >= Build.VERSION_CODES.Q ? power.getCurrentThermalStatus() : 0;
        Answer.give(
            call,
            new JSObject()
                .put("supported", true)
                .put("supportedAbis", new JSArray(Arrays.asList(Build.SUPPORTED_ABIS)))
                .put("powerSaveMode", power.isPowerSaveMode())
                .put("thermalStatus", heat)
                .put("availableMemoryBytes", memory.availMem)
                .put("lowMemory", memory.lowMemory)
        );
    }
}
