import type { Kind } from './kinds'

/** They come to a new device before all others: with these a till can sell. */
export const FIRST_KINDS: readonly Kind[] = [
  'businesses',
  'branches',
  'users',
  'general_settings',
  // Before the membership: whoever signs in would be refused until his rights follow it, and sell without a PIN until
  // the till knows who has one.
  'employees',
  'cash_registers',
  'user_permissions',
  'business_users',
  'business_receipt_settings',
  'user_notification_preferences',
  // Whatever is paid from now on is booked there.
  'accounts',
  'pos_v3_payment_methods',
  'products',
  'categories',
  'customers',
  'suppliers',
  'pos_v3_printers',
  'pos_v3_custom_buttons',
  'barcode_sticker_settings',
  'held_bills',
  'exchange_tokens',
]
