import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'app.vellora',
  appName: 'Vellora',
  webDir: 'dist/native/browser',
  backgroundColor: '#090a08',
};

export default config;
