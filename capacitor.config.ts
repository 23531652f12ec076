import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'app.vellora',
  appName: 'Vellora',
  webDir: 'dist/native/browser',
  backgroundColor: '#090a08',
  plugins: {
    // Light icons in the phone's status and navigation bars, because the app is always dark.
    SystemBars: { style: 'DARK' },
    // Also show notifications that arrive while the app is open.
    PushNotifications: { presentationOptions: ['banner', 'list', 'sound'] },
  },
};

export default config;
