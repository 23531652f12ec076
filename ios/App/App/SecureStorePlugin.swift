import Capacitor
import Security

/// Gives the web app access to the Keychain. Entries never leave this phone. After a restart, they can be read once
/// the phone has been unlocked.
@objc(SecureStorePlugin)
public class SecureStorePlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "SecureStorePlugin"
    public let jsName = "SecureStore"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "get", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "set", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "remove", returnType: CAPPluginReturnPromise)
    ]

    /// Deletes the entries of an earlier installation. The Keychain keeps them when the app is removed, so the next
    /// user would be signed in with the old session.
    override public func load() {
        let installed = "vellora.installed"
        guard !UserDefaults.standard.bool(forKey: installed) else { return }
        SecItemDelete(query() as CFDictionary)
        UserDefaults.standard.set(true, forKey: installed)
    }

    @objc func get(_ call: CAPPluginCall) {
        var search = query(for: call)
        search[kSecReturnData as String] = true
        var found: CFTypeRef?
        let status = SecItemCopyMatching(search as CFDictionary, &found)
        guard status == errSecSuccess || status == errSecItemNotFound else {
            return call.reject("The Keychain refused to answer: \(status)")
        }
        let value = (found as? Data).flatMap { String(data: $0, encoding: .utf8) }
        call.resolve(["value": value as Any])
    }

    @objc func set(_ call: CAPPluginCall) {
        var entry = query(for: call)
        SecItemDelete(entry as CFDictionary)
        entry[kSecValueData as String] = Data((call.getString("value") ?? "").utf8)
        entry[kSecAttrAccessible as String] = kSecAttrAccessibleAfterFirstUnlockThisDeviceOnly
        let status = SecItemAdd(entry as CFDictionary, nil)
        guard status == errSecSuccess else {
            return call.reject("The Keychain refused the value: \(status)")
        }
        call.resolve()
    }

    @objc func remove(_ call: CAPPluginCall) {
        SecItemDelete(query(for: call) as CFDictionary)
        call.resolve()
    }

    private func query(for call: CAPPluginCall) -> [String: Any] {
        var entry = query()
        entry[kSecAttrAccount as String] = call.getString("key") ?? ""
        return entry
    }

    /// Matches all entries of the app.
    private func query() -> [String: Any] {
        [kSecClass as String: kSecClassGenericPassword, kSecAttrService as String: "app.vellora.secrets"]
    }
}
