import { mayWrite } from '../../../common/staff/rights'
import { hashSecret } from '../../accounts/passwords'
import type { Member } from '../../accounts/rights'
import type { Change } from './changes'

/**
 * A cashier's PIN is kept as its hash only, with which tills check it offline. Hashing takes long, so it is done before
 * the business is locked, and one PIN after another: whoever signs in meanwhile waits for one of them only.
 */
export async function hashPins(changes: Change[], member: Member): Promise<Change[]> {
  const hashed: Change[] = []
  for (const change of changes) {
    const { pos_cashier_pin, pos_cashier_pin_hash, clear_pos_cashier_pin, ...fields } = change.fields
    const pin = String(pos_cashier_pin ?? '')
    if (clear_pos_cashier_pin) fields.pos_cashier_pin_hash = null
    else if (change.kind === 'employees' && /^\d{4}$/.test(pin)) {
      // Without the right it stays a change of the PIN, and is refused with its sentence when its turn comes.
      const unhashed = { pos_cashier_pin_hash: '' }
      const maySet = mayWrite(member, { ...change, fields: unhashed })
      fields.pos_cashier_pin_hash = maySet
        ? await hashSecret(pin, 'signed in')
        : unhashed.pos_cashier_pin_hash
    }
    hashed.push({ ...change, fields })
  }
  return hashed
}
