package app.vellora;

import com.getcapacitor.JSObject;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.security.GeneralSecurityException;
import java.security.ProviderException;

/** Gives the web app access to `SecureStore`. */
@CapacitorPlugin(name = "SecureStore")
public class SecureStorePlugin extends Plugin {

    private SecureStore store;

    @Override
    public void load() {
        store = new SecureStore(getContext());
    }

    @PluginMethod
    public void get(PluginCall call) {
        String value = store.get(call.getString("key"));
        JSObject answer = new JSObject();
        answer.put("value", value == null ? JSObject.NULL : value);
        call.resolve(answer);
    }

    @PluginMethod
    public void set(PluginCall call) {
        try {
            store.set(call.getString("key"), call.getString("value", ""));
            call.resolve();
        } catch (GeneralSecurityException | ProviderException error) {
            call.reject("The keystore refused the value", error);
        }
    }

    @PluginMethod
    public void remove(PluginCall call) {
        store.remove(call.getString("key"));
        call.resolve();
    }
}
