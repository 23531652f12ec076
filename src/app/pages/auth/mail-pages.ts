// Where the links of our mails lead: fetched together.
export { ConfirmEmailPage } from './confirm-email.ts';
export { NewPasswordPage } from './new-password.ts';
export { RecoverPage } from './recover.ts';
