// Pages that open from links in emails, loaded as one chunk.
export { ConfirmEmailPage } from './confirm-email.ts';
export { NewPasswordPage } from './new-password.ts';
export { RecoverPage } from './recover.ts';
