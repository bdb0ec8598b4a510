import { getCurrentUserContext } from '../auth/scope'
import type { TableRow } from '../storage/database/schema'
import { readShopRows } from './records/shopRows'

/** A key that somebody added to his keypad. */
export interface CustomButton extends TableRow {
  label?: string | null
  /** An emoji, shown in place of the label. */
  icon?: string | null
  value?: string | number | null
  /** Types its value instead of acting on the bill. */
  is_shortcut?: boolean | number | null
  display_order?: number | string | null
  user_id?: number | string | null
}

/** The signed-in person's own keys, in order; none when they cannot be read. */
export async function getLocalCustomButtons(): Promise<CustomButton[]> {
  try {
    const context = await getCurrentUserContext()
    const rows = await readShopRows<CustomButton>('pos_v3_custom_buttons', context)
    return rows
      .filter(row => row.user_id == null || Number(row.user_id) === context.user_id)
      .filter(row => ![false, 0, '0'].includes(row.is_active as never))
      .sort((a, b) => (Number(a.display_order) || 0) - (Number(b.display_order) || 0))
  } catch (error) {
    console.error('Error loading custom buttons:', error)
    return []
  }
}
