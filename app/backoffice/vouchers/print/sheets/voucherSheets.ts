/*
 * Turns vouchers and a print design into the cards, styles and sheets of a print job. Cards are
 * built first, and each sheet then renders its own slice of them when it is asked to. The PDF
 * takes the cards and styles without the sheets, and the studio borrows the sheet markup for its
 * preview, so a change to either shows in print, PDF and preview.
 */
import { backgroundForAmount } from '../../../../../common/vouchers/backgrounds'
import type { VoucherPrintSettings, VoucherPrintStyle } from '../../../../../common/vouchers/printSettings'
import { voucherBackgroundDataUrl } from '../card/backgroundPicture'
import { CARD_CSS, type Card, mm, type PrintedVoucher, pictureRule, renderVoucherCell } from '../card/card'
import { resolveVoucherLayout } from '../design/fields'
import type { PrintJob } from './printJob'

export const PER_SHEET = 6

export interface VoucherPrintOptions {
  design: VoucherPrintSettings
  storeName: string
  /** As it is printed, without its background if the design says so. */
  logo: string
}

/**
 * Three rows of two make the six of PER_SHEET. The page break stands between sheets, so none comes
 * before the first.
 */
export const SHEET_CSS = `${CARD_CSS}
.gv-sheet{box-sizing:border-box;display:grid;grid-template:repeat(3,minmax(0,1fr))/repeat(2,minmax(0,1fr));width:${mm(297)};height:${mm(210)};overflow:hidden;background:#fff}
.gv-sheet+.gv-sheet{break-before:page}`

export const renderSheet = (cards: string, { margin, gap }: VoucherPrintStyle) =>
  `<div class="gv-sheet" style="padding:${mm(margin)};gap:${mm(gap)}">${cards}</div>`

/**
 * 7 vouchers take 2 pages, and 0 take none.
 */
export const voucherPageCount = (count: number) => Math.ceil(count / PER_SHEET)

/** Empty with a picture of the shop's own. */
export const backgroundIdOf = ({ background, byAmount, defaultId }: VoucherPrintSettings, amount: unknown) =>
  background ? '' : backgroundForAmount(byAmount, amount, defaultId)

export const backgroundPictureOf = (design: VoucherPrintSettings, backgroundId: string) =>
  design.background || voucherBackgroundDataUrl(backgroundId)

/** Each picture stands once in the styles, however many cards show it. */
export function buildVoucherCards(
  vouchers: readonly PrintedVoucher[],
  { design, storeName, logo }: VoucherPrintOptions,
) {
  const { style, footer } = design
  const rules = logo ? [pictureRule('gv-logo', logo)] : []
  const looks = new Map<string, Pick<Card, 'background' | 'fields'>>()
  const cards = vouchers.map((voucher): Card => {
    // The shop's own picture gives the empty id for all amounts, so the whole batch then shares
    // one look and one rule.
    const id = backgroundIdOf(design, voucher.initial_value)
    // Numbered by the looks met so far: the first background becomes vbg0, the next new one vbg1.
    const look = looks.get(id) ?? {
      background: `vbg${looks.size}`,
      fields: resolveVoucherLayout(design.elements, id),
    }
    if (!looks.has(id)) rules.push(pictureRule(look.background, backgroundPictureOf(design, id)))
    looks.set(id, look)
    return { ...look, voucher, storeName, footer, style }
  })
  // Makes --mm a real millimetre for paper. The studio's preview sets its own value instead.
  return { cards, css: `.gv-sheet{--mm:1mm}${SHEET_CSS}${rules.join('')}` }
}

export function buildVoucherSheets(
  vouchers: readonly PrintedVoucher[],
  options: VoucherPrintOptions,
): PrintJob {
  const { cards, css } = buildVoucherCards(vouchers, options)
  // The last slice may be shorter than six, and its cards then fill the sheet from the top left.
  const sheets = Array.from({ length: voucherPageCount(cards.length) }, (_, page) => () => {
    const onPage = cards.slice(page * PER_SHEET, (page + 1) * PER_SHEET)
    return renderSheet(onPage.map(card => renderVoucherCell(card)).join(''), options.design.style)
  })
  return { title: 'Gift Vouchers', orientation: 'landscape', css, sheets }
}
