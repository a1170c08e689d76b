package net.kaloran.shell;

import com.google.firebase.messaging.FirebaseMessagingService;
import com.google.firebase.messaging.RemoteMessage;

/** Hears Firebase while the app is open; otherwise the system shows the message. */
public class PushMessages extends FirebaseMessagingService {

    @Override
    public void onNewToken(String token) {
        PushPlugin.renew(token);
    }

    @Override
    public void onMessageReceived(RemoteMessage message) {
        PushPlugin.tell("INBOX_INVALIDATED");
    }
}
