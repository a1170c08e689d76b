package net.kaloran.shell;

import android.content.Intent;
import android.provider.Settings;
import androidx.core.app.NotificationManagerCompat;
import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import com.google.firebase.FirebaseApp;
import com.google.firebase.messaging.FirebaseMessaging;

/** Notifications by Firebase. A build without its "google-services.json" supports none. */
@CapacitorPlugin(name = "net.kaloran.app/push")
public class PushPlugin extends Plugin {

    /** Where messages go while the app runs. */
    private static PushPlugin running;

    private String token;
    private JSObject tapped;

    static void tell(String change) {
        PushPlugin plugin = running;
        if (plugin == null) return;
        plugin.notifyListeners("call", new JSObject().put("method", "stateChanged").put("payload", change));
    }

    static void renew(String token) {
        if (running != null) running.token = token;
        tell("TOKEN_CHANGED");
    }

    @Override
    public void load() {
        running = this;
        keep(getActivity().getIntent());
    }

    @Override
    protected void handleOnDestroy() {
        running = null;
    }

    @Override
    protected void handleOnNewIntent(Intent intent) {
        keep(intent);
        if (tapped != null) notifyListeners("call", new JSObject().put("method", "tapped"));
    }

    /** A tapped notification opens the app with what its message carried. */
    private void keep(Intent intent) {
        boolean isOld = (intent.getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        if (isOld || !intent.hasExtra("google.message_id") || !intent.hasExtra("type")) return;
        tapped = new JSObject()
            .put("type", intent.getStringExtra("type"))
            .put("entityId", intent.getStringExtra("entityId"));
    }

    @PluginMethod
    public void getState(PluginCall call) {
        answerState(call);
    }

    @PluginMethod
    public void activateAuthorized(PluginCall call) {
        if (!isSupported()) {
            answerState(call);
            return;
        }
        FirebaseMessaging.getInstance()
            .getToken()
            .addOnFailureListener((error) -> Answer.fail(call, error))
            .addOnSuccessListener((given) -> {
                token = given;
                answerState(call);
            });
    }

    @PluginMethod
    public void disable(PluginCall call) {
        token = null;
        if (isSupported()) FirebaseMessaging.getInstance().deleteToken();
        call.resolve();
    }

    @PluginMethod
    public void openSettings(PluginCall call) {
        Intent settings = new Intent(Settings.ACTION_APP_NOTIFICATION_SETTINGS)
            .putExtra(Settings.EXTRA_APP_PACKAGE, getContext().getPackageName());
        Answer.open(this, call, settings);
    }

    @PluginMethod
    public void takePendingAction(PluginCall call) {
        Answer.give(call, tapped);
        tapped = null;
    }

    private boolean isSupported() {
        return !FirebaseApp.getApps(getContext()).isEmpty();
    }

    private void answerState(PluginCall call) {
        try {
            Installation installation = new Installation(getContext());
            boolean isAllowed = NotificationManagerCompat.from(getContext()).areNotificationsEnabled();
            Answer.give(
                call,
                new JSObject()
                    .put("supported", isSupported())
                    .put("provider", "FCM")
                    .put("environment", installation.isDevelopment ? "DEVELOPMENT" : "PRODUCTION")
                    .put("distributionChannel", installation.channel())
                    .put("authorizationStatus", isAllowed ? "AUTHORIZED" : "DENIED")
                    .put("token", token)
            );
        } catch (Exception error) {
            Answer.fail(call, error);
        }
    }
}
