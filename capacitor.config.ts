import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'app.vellora',
  appName: 'Vellora',
  webDir: 'dist/native/browser',
  backgroundColor: '#090a08',
  // The app is dark on every phone: the signs in the phone's own bars must be light.
  plugins: { SystemBars: { style: 'DARK' } },
};

export default config;
