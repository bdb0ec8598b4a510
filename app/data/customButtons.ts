/*
 * Reads and writes a person's own till keys as records. Reading lists the whole kind, keeps what
 * belongs to the signed-in user and sorts it; the till gets the same list less the keys that are
 * off. Sorting and filtering go through valuesOfButton, because stored flags and numbers come in
 * several shapes. Writing first requires a user, then runs inside saveRecords.
 */
import type { CustomButtonFields } from '../../common/records/fields/keypad'
import { Refusal } from '../../common/refusal'
import { getCurrentUserContext } from '../auth/scope'
import type { Identified } from './records/links'
import { listRecords } from './records/listRecords'
import { saveRecords } from './records/saveRecords'

const KIND = 'pos_v3_custom_buttons'
const USUAL_ICON = '🔘'

export type CustomButton = Identified & CustomButtonFields

export interface CustomButtonValues {
  label: string
  icon: string
  value: string
  description: string
  display_order: number | null
  is_active: boolean
  is_shortcut: boolean
}

/** The one reader of a button, for the till, the list and the form. Without a button, the values of a new one. */
export const valuesOfButton = (button: CustomButton = {}): CustomButtonValues => ({
  label: button.label ?? '',
  icon: button.icon ?? '',
  value: String(button.value || button.label || ''),
  description: button.description ?? '',
  display_order: Math.trunc(Number(button.display_order)) || 0,
  is_active: !['false', '0'].includes(String(button.is_active)),
  is_shortcut: ['true', '1'].includes(String(button.is_shortcut)),
})

/** The signed-in person's own keys in their order, also those that are switched off. */
export async function getAllLocalCustomButtons(): Promise<CustomButton[]> {
  const [{ user_id }, buttons] = await Promise.all([getCurrentUserContext(), listRecords(KIND)])
  const order = (button: CustomButton) => valuesOfButton(button).display_order ?? 0
  // Number() lets a stored '7' match 7, and the null test keeps Number(null), which is 0, from
  // passing as a user id. Keys of equal order go by created_at, compared as text.
  return buttons
    .filter(button => button.user_id != null && Number(button.user_id) === user_id)
    .sort((a, b) => order(a) - order(b) || String(a.created_at).localeCompare(b.created_at))
}

/** Those that the till shows. */
export async function getLocalCustomButtons(): Promise<CustomButton[]> {
  // A key without the flag counts as active: only false and 0, also as text, switch it off.
  return (await getAllLocalCustomButtons()).filter(button => valuesOfButton(button).is_active)
}

async function requireUserId(): Promise<number> {
  const { user_id } = await getCurrentUserContext()
  // An id of 0 is refused like a missing one. Callers await this before saveRecords, so nothing is
  // written without a user.
  if (!user_id) throw new Refusal('Authentication required. Please log in again.')
  return user_id
}

/** Without `button`, a new one. */
export async function saveCustomButton(values: CustomButtonValues, button?: CustomButton): Promise<void> {
  const label = values.label.trim()
  // Blank input is filled here: label ' sf ' with no value and no icon is saved as label 'sf',
  // value 'sf' and the usual icon.
  const fields = {
    ...values,
    label,
    icon: values.icon.trim() || USUAL_ICON,
    value: values.value || label,
    display_order: values.display_order ?? 0,
    user_id: await requireUserId(),
  }
  await saveRecords(records => (button ? records.update(KIND, button, fields) : records.create(KIND, fields)))
}

export async function setCustomButtonActive(button: CustomButton, is_active: boolean): Promise<void> {
  await requireUserId()
  await saveRecords(records => records.update(KIND, button, { is_active }))
}

export async function deleteCustomButton(button: CustomButton): Promise<void> {
  await requireUserId()
  await saveRecords(async records => {
    // Looked up in the same saveRecords call as the removal, so a key that is already gone gives a
    // refusal.
    if (!(await records.get(KIND, button))) throw new Refusal('Button not found')
    await records.remove(KIND, button)
  })
}
