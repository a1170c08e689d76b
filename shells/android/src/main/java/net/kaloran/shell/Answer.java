package net.kaloran.shell;

import android.content.Intent;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;

/** The form in which every channel answers the page. */
final class Answer {

    private Answer() {}

    static void give(PluginCall call, Object value) {
        call.resolve(new JSObject().put("value", value));
    }

    static void fail(PluginCall call, Exception error) {
        call.reject(String.valueOf(error.getMessage()), error.getClass().getSimpleName(), error);
    }

    /** Leads out of the app. Where a device has no such page only the call fails. */
    static void open(Plugin plugin, PluginCall call, Intent page) {
        try {
            plugin.getActivity().startActivity(page);
            call.resolve();
        } catch (RuntimeException error) {
            fail(call, error);
        }
    }
}
