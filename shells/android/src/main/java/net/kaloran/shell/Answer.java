package net.kaloran.shell;

import com.getcapacitor.JSObject;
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
}
