package net.kaloran.shell;

import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.annotation.CapacitorPlugin;

/** How far an update by Google Play has come. */
@CapacitorPlugin(name = StoreEventsPlugin.NAME)
public class StoreEventsPlugin extends Plugin {

    static final String NAME = "net.kaloran.app/store_update/events";

    void tell(JSObject event) {
        notifyListeners("call", new JSObject().put("method", "installState").put("payload", event));
    }
}
