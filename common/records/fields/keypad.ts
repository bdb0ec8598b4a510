export interface KeypadKinds {
  pos_v3_custom_buttons: CustomButtonFields
}

/** A key that somebody added to his keypad. Older records keep flags and numbers as numbers or text. */
export interface CustomButtonFields {
  label?: string | null
  /** An emoji or a short text, shown in place of the label. */
  icon?: string | null
  value?: string | number | null
  description?: string | null
  display_order?: number | string | null
  is_active?: unknown
  /** Types its value instead of acting on the bill. */
  is_shortcut?: unknown
  user_id?: number | string | null
}
