/** Codes of goods are at least so long; shorter ones may be figures that somebody types fast. */
export const SHORTEST_GOODS_CODE = 8

/** As long a row of digits as stands under bars, and no hand types by chance. */
export const isGoodsCode = (text: string) => text.length >= SHORTEST_GOODS_CODE && /^\d+$/.test(text)

/** Some goods have codes with letters, but none of several words. */
export const isScannedCode = (text: string) =>
  isGoodsCode(text) || (text.length >= SHORTEST_GOODS_CODE && /^(?=.*\d)(?=.*[a-z])\S+$/i.test(text))

/** Told where a scan went into a count: saved, it would order or book millions. */
export const LIKE_A_CODE = 'That looks like a barcode. Save or cancel this item before you scan the next one.'

/** No shop counts ten million pieces. */
export const isLikeACode = (typed: string | number | null | undefined) =>
  typeof typed === 'number' ? typed >= 10_000_000 : /^\s*\d{8,}/.test(typed ?? '')
