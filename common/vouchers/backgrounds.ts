/** The built-in backgrounds, in the order in which they are offered. `ink` is the text colour that suits each. */
// biome-ignore format: a table
export const VOUCHER_BACKGROUNDS = [
  { id: 'pearl', name: 'Pearl', from: '#dfe6ef', to: '#a3b1c4', accent: '#475569', ink: '#0f172a' },
  { id: 'ivory', name: 'Ivory', from: '#f1e1ad', to: '#d6bd78', accent: '#8a6d2b', ink: '#2e2008' },
  { id: 'blush', name: 'Blush', from: '#fac6e0', to: '#f58cc0', accent: '#a21457', ink: '#2a0618' },
  { id: 'peach', name: 'Peach', from: '#fed7aa', to: '#fb9f55', accent: '#b4390a', ink: '#3a1704' },
  { id: 'butter', name: 'Butter', from: '#fdf08a', to: '#f6c928', accent: '#8f5a05', ink: '#2e2203' },
  { id: 'lemon', name: 'Lemon', from: '#dff7a6', to: '#a3de45', accent: '#41710a', ink: '#182407' },
  { id: 'mint', name: 'Mint', from: '#c3f5d3', to: '#5fd48a', accent: '#11703a', ink: '#08291a' },
  { id: 'seafoam', name: 'Seafoam', from: '#aaf3e3', to: '#3ccbb5', accent: '#0b6b62', ink: '#062b28' },
  { id: 'aqua', name: 'Aqua', from: '#b0f0f9', to: '#3fcfe8', accent: '#0a6b82', ink: '#062a38' },
  { id: 'sky', name: 'Sky', from: '#c2e6fb', to: '#59b8f0', accent: '#04609a', ink: '#082440' },
  { id: 'powder', name: 'Powder blue', from: '#c3dafc', to: '#6aa6f7', accent: '#1b45b8', ink: '#101f4d' },
  { id: 'periwinkle', name: 'Periwinkle', from: '#cdd6fd', to: '#8c9af7', accent: '#3a32b0', ink: '#121540' },
  { id: 'lavender', name: 'Lavender', from: '#dcd2fd', to: '#b39cf8', accent: '#5b21b6', ink: '#1f0f48' },
  { id: 'lilac', name: 'Lilac', from: '#ecd6fe', to: '#cf94fb', accent: '#6b1fa8', ink: '#2b0f45' },
  { id: 'orchid', name: 'Orchid', from: '#f8d4fc', to: '#ee8ff9', accent: '#8e1a9c', ink: '#38093d' },
  { id: 'rose', name: 'Rose', from: '#fecdd3', to: '#fb8ea0', accent: '#a50f36', ink: '#3d0618' },
  { id: 'sand', name: 'Sand', from: '#e9ddc2', to: '#c4af83', accent: '#7a5f30', ink: '#231a0d' },
  { id: 'champagne', name: 'Champagne', from: '#f9deaa', to: '#e4b45c', accent: '#80490a', ink: '#2c1d05' },
  { id: 'cloud', name: 'Cloud', from: '#d3dce9', to: '#98a8bd', accent: '#3b4a5f', ink: '#0b1220' },
  { id: 'cotton', name: 'Cotton candy', from: '#f9cfe6', to: '#8f9cf5', accent: '#6b1fa8', ink: '#241247' },
] as const

/**
 * Taken from the table itself, so a new row there extends the type.
 */
export type BackgroundId = (typeof VOUCHER_BACKGROUNDS)[number]['id']
/** By amount key. */
export type BackgroundsByAmount = Record<string, BackgroundId>

/**
 * Narrows a value from outside, such as a stored setting, to a known id; the comparison is exact,
 * so capitals matter.
 */
export const isBackgroundId = (id: unknown): id is BackgroundId =>
  VOUCHER_BACKGROUNDS.some(one => one.id === id)

/**
 * An unknown or absent id gets the first entry, pearl, so callers have a palette in every case.
 */
export const voucherBackgroundPalette = (id: unknown) =>
  VOUCHER_BACKGROUNDS.find(one => one.id === id) ?? VOUCHER_BACKGROUNDS[0]

/** "5000.00", or nothing for what is no amount above zero. */
export function voucherAmountKey(amount: unknown): string {
  // Number turns null and blank text into 0 and text like "5,000" into NaN, and the next line
  // gives an empty key for both.
  const value = Number(amount)
  return Number.isFinite(value) && value > 0 ? value.toFixed(2) : ''
}

/** Each amount once, the smallest first. */
export const sortedAmountKeys = (amounts: readonly unknown[]) =>
  [...new Set(amounts.map(voucherAmountKey))].filter(Boolean).sort((a, b) => Number(a) - Number(b))

/**
 * The map must be keyed as voucherAmountKey writes it: 5000 and "5000" both look up "5000.00". An
 * amount without an entry gets the default.
 */
export const backgroundForAmount = (
  byAmount: BackgroundsByAmount,
  amount: unknown,
  defaultId: BackgroundId,
) => byAmount[voucherAmountKey(amount)] ?? defaultId

/** While there are unused backgrounds, no two amounts look alike. */
export function assignMissingBackgrounds(byAmount: BackgroundsByAmount, amountKeys: readonly string[]) {
  // A copy, so the caller's map stays as it was and the result has to be taken from the return
  // value.
  const assigned = { ...byAmount }
  const missing = amountKeys.filter(key => !byAmount[key])
  for (const key of missing) {
    // Worked out anew for each key, because the previous round has just taken a background. Those
    // of amounts outside amountKeys count as used too.
    const unused = VOUCHER_BACKGROUNDS.filter(({ id }) => !Object.values(assigned).includes(id))
    // With all 20 in use, the 21st amount chooses from the full list and repeats one.
    const choices = unused.length > 0 ? unused : VOUCHER_BACKGROUNDS
    // Math.random stays below 1, so the index stays within the list. The palette lookup covers the
    // undefined that the type of an indexed read may allow.
    assigned[key] = voucherBackgroundPalette(choices[Math.floor(Math.random() * choices.length)]?.id).id
  }
  // False means that every key already had a background and the copy equals what was passed in.
  return { byAmount: assigned, changed: missing.length > 0 }
}
