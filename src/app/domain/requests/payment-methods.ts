import type { PaymentMethod } from '../../../../contract/shared.ts';
import { msg } from '../translate.ts';

export const PAYMENT_METHODS: readonly PaymentMethod[] = [
  'CASH',
  'BANK_TRANSFER',
  'CARD',
  'SATISPAY',
  'PAYPAL',
  'REVOLUT',
];

export const PAYMENT_METHOD_LABELS: Readonly<Record<PaymentMethod, string>> = {
  CASH: msg('Contanti'),
  BANK_TRANSFER: msg('Bonifico'),
  CARD: msg('Carta'),
  SATISPAY: msg('Satispay'),
  PAYPAL: msg('PayPal'),
  REVOLUT: msg('Revolut'),
};
