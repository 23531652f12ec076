package app.vellora;

import android.content.Context;
import android.content.SharedPreferences;
import android.security.keystore.KeyGenParameterSpec;
import android.security.keystore.KeyProperties;
import android.util.Base64;
import java.io.IOException;
import java.nio.charset.StandardCharsets;
import java.security.GeneralSecurityException;
import java.security.KeyStore;
import java.util.Arrays;
import javax.crypto.Cipher;
import javax.crypto.KeyGenerator;
import javax.crypto.SecretKey;
import javax.crypto.spec.GCMParameterSpec;

/**
 * Stores texts, encrypted with a key that never leaves the phone's keystore. Each entry consists of the
 * initialisation vector (12 bytes) and the ciphertext. The entry's name is authenticated too, so that one entry
 * can't be swapped for another.
 */
final class SecureStore {

    private static final String KEYSTORE = "AndroidKeyStore";
    private static final String KEY_ALIAS = "vellora.secrets";
    private static final String CIPHER = "AES/GCM/NoPadding";
    private static final int START_BYTES = 12;
    private static final int TAG_BITS = 128;

    private final SharedPreferences entries;

    SecureStore(Context context) {
        entries = context.getSharedPreferences("vellora.secrets", Context.MODE_PRIVATE);
    }

    /** Returns null if the entry is missing or can't be decrypted, for example on a new phone. */
    synchronized String get(String name) {
        String stored = entries.getString(name, null);
        if (stored == null) return null;
        try {
            byte[] bytes = Base64.decode(stored, Base64.NO_WRAP);
            Cipher cipher = Cipher.getInstance(CIPHER);
            cipher.init(Cipher.DECRYPT_MODE, key(), new GCMParameterSpec(TAG_BITS, bytes, 0, START_BYTES));
            cipher.updateAAD(name.getBytes(StandardCharsets.UTF_8));
            byte[] text = cipher.doFinal(Arrays.copyOfRange(bytes, START_BYTES, bytes.length));
            return new String(text, StandardCharsets.UTF_8);
        } catch (GeneralSecurityException | RuntimeException error) {
            // Keystore errors can be of either type, depending on the phone.
            return null;
        }
    }

    synchronized void set(String name, String text) throws GeneralSecurityException {
        Cipher cipher = Cipher.getInstance(CIPHER);
        cipher.init(Cipher.ENCRYPT_MODE, key());
        cipher.updateAAD(name.getBytes(StandardCharsets.UTF_8));
        byte[] sealed = cipher.doFinal(text.getBytes(StandardCharsets.UTF_8));
        byte[] bytes = Arrays.copyOf(cipher.getIV(), START_BYTES + sealed.length);
        System.arraycopy(sealed, 0, bytes, START_BYTES, sealed.length);
        entries.edit().putString(name, Base64.encodeToString(bytes, Base64.NO_WRAP)).apply();
    }

    synchronized void remove(String name) {
        entries.edit().remove(name).apply();
    }

    /** Returns the key, and generates it on first use. */
    private static SecretKey key() throws GeneralSecurityException {
        KeyStore keystore = KeyStore.getInstance(KEYSTORE);
        try {
            keystore.load(null);
        } catch (IOException error) {
            throw new GeneralSecurityException(error);
        }
        if (keystore.getKey(KEY_ALIAS, null) instanceof SecretKey key) return key;

        KeyGenerator generator = KeyGenerator.getInstance(KeyProperties.KEY_ALGORITHM_AES, KEYSTORE);
        int purposes = KeyProperties.PURPOSE_ENCRYPT | KeyProperties.PURPOSE_DECRYPT;
        generator.init(
            new KeyGenParameterSpec.Builder(KEY_ALIAS, purposes)
                .setBlockModes(KeyProperties.BLOCK_MODE_GCM)
                .setEncryptionPaddings(KeyProperties.ENCRYPTION_PADDING_NONE)
                .setKeySize(256)
                .build()
        );
        return generator.generateKey();
    }
}
