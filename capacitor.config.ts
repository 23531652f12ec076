import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'app.vellora',
  appName: 'Vellora',
  webDir: 'dist/native/browser',
  backgroundColor: '#090a08',
  plugins: {
    // The app is dark on every phone: the signs in the phone's own bars must be light.
    SystemBars: { style: 'DARK' },
    // Otherwise what arrives while the app is open is never seen.
    PushNotifications: { presentationOptions: ['banner', 'list', 'sound'] },
  },
};

export default config;
