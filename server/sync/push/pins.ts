import { hashSecret } from '../../accounts/passwords'
import type { Change } from './changes'

/**
 * A cashier's PIN is kept as its hash only, with which tills check it offline. Hashing takes long, so it is done before
 * the business is locked.
 */
export async function hashPins(changes: Change[]): Promise<Change[]> {
  return Promise.all(
    changes.map(async change => {
      const { pos_cashier_pin, pos_cashier_pin_hash, clear_pos_cashier_pin, ...fields } = change.fields
      const pin = String(pos_cashier_pin ?? '')
      if (clear_pos_cashier_pin) return { ...change, fields: { ...fields, pos_cashier_pin_hash: null } }
      if (!/^\d{4}$/.test(pin)) return { ...change, fields }
      return { ...change, fields: { ...fields, pos_cashier_pin_hash: await hashSecret(pin) } }
    }),
  )
}
