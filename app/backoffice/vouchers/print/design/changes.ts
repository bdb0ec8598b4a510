import {
  cleanPrintSettings,
  fieldsOf,
  type VoucherPrintSettings,
  type VoucherPrintStyle,
} from '../../../../../common/vouchers/printSettings'

/** Only what somebody has changed, down to the single amount and the single value of the style. */
export type DesignChange = Partial<Omit<VoucherPrintSettings, 'style'>> & {
  style?: Partial<VoucherPrintStyle>
}

export const withChange = (design: VoucherPrintSettings, change: DesignChange): VoucherPrintSettings =>
  cleanPrintSettings({
    ...design,
    ...change,
    byAmount: { ...design.byAmount, ...change.byAmount },
    style: { ...design.style, ...change.style },
  })

/** "logo", "style:gap", "byAmount:5000.00". */
export function namesOf({ byAmount = {}, style = {}, ...whole }: DesignChange): string[] {
  return [
    ...Object.keys(whole),
    ...Object.keys(byAmount).map(key => `byAmount:${key}`),
    ...Object.keys(style).map(key => `style:${key}`),
  ]
}

/** `base` with the named values of `changed`. */
export function layOver(
  base: VoucherPrintSettings,
  changed: VoucherPrintSettings,
  names: readonly string[],
): VoucherPrintSettings {
  const named = (values: object, prefix = '') =>
    Object.fromEntries(Object.entries(fieldsOf(values)).filter(([key]) => names.includes(prefix + key)))
  return cleanPrintSettings({
    ...base,
    ...named(changed),
    byAmount: { ...base.byAmount, ...named(changed.byAmount, 'byAmount:') },
    style: { ...base.style, ...named(changed.style, 'style:') },
  })
}
