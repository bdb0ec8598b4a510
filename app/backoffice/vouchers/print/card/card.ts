import { escapeHtml } from '../../../../../common/text/escapeHtml'
import { formatNumericDate } from '../../../../../common/time/dateDisplay'
import { type VoucherPrintStyle, voucherCellSize } from '../../../../../common/vouchers/printSettings'
import { formatVoucherMoney, type GiftVoucher } from '../../../../../common/vouchers/voucher'
import { OUR_SCRIPTS, PAGE_SCRIPTS } from '../../../../documents/scriptFonts'
import type { VoucherPrintElement } from '../design/fields'
import type { FieldId } from '../design/sampleLayouts'
import { fittingSize, LINE_HEIGHT } from './fitText'
import { buildVoucherQrSvg } from './qr'

export type PrintedVoucher = Pick<GiftVoucher, 'code' | 'initial_value' | 'expiry_date' | 'customer_name'>

export interface Card {
  voucher: PrintedVoucher
  fields: readonly VoucherPrintElement[]
  /** The class whose rule holds the picture. */
  background: string
  storeName: string
  footer: string
  style: VoucherPrintStyle
  /** Stands in the place of the logo, whose picture is the rule `gv-logo`. */
  logoPlaceholder?: string
}

export const PLATE_MARGIN_MM = 0.8
const SIDES = { left: 'flex-start', center: 'center', right: 'flex-end' }
const WEIGHTS: Partial<Record<FieldId, number>> = { store: 800, title: 800, amount: 800, code: 700 }

/** `--mm` is a millimetre on paper and less on a screen, so that the studio shows the very card that is printed. */
export const mm = (length: number) => `calc(${length.toFixed(2)}*var(--mm))`

/** In steps, since some printers and PDF readers paint a blurred shadow as a grey box. */
const PLATE_SHADOW = [0, 0.15, 0.3, 0.5, 0.7]
  .map(spread => `0 ${mm(0.4)} 0 ${mm(spread)} rgba(0,0,0,.04)`)
  .join()

/** The text of a field fits into it, but a small preview rounds its place to whole pixels, and may need the margin. */
export const CARD_CSS = `
.gv-card{position:relative;overflow:hidden;background:#fff center/cover no-repeat;break-inside:avoid;text-rendering:geometricPrecision;letter-spacing:0;print-color-adjust:exact;-webkit-print-color-adjust:exact}
.gv-field{position:absolute;display:flex;align-items:center;overflow:hidden;overflow:clip;overflow-clip-margin:${mm(0.5)};overflow-wrap:anywhere}
.gv-store{letter-spacing:${mm(0.05)}}
.gv-title{letter-spacing:${mm(0.16)}}
.gv-amount,.gv-code{white-space:nowrap}
.gv-logo{background:center/contain no-repeat}
.gv-qr{overflow:visible}
.gv-qr>div{box-sizing:border-box;flex:none}
.gv-qr svg{display:block;width:100%;height:100%}
.gv-plate{background:#fff;padding:${mm(PLATE_MARGIN_MM)};border-radius:${mm(2.4)};box-shadow:${PLATE_SHADOW}}
.gv-border{position:absolute;inset:0}`

/** No address can end the rule or the style element that it stands in. */
export const pictureRule = (name: string, address: string) =>
  `.${name}{background-image:url('${address.replace(/['"\\<>\s]/g, sign => (sign === "'" ? '%27' : encodeURIComponent(sign)))}')}`

function validity({ expiry_date, customer_name }: PrintedVoucher): string {
  if (!expiry_date) return ''
  const day = formatNumericDate(expiry_date.slice(0, 10)) || expiry_date
  return `Valid until ${day}${customer_name ? ` · For: ${customer_name}` : ''}`
}

function voucherFieldText(id: FieldId, { voucher, storeName, footer, logoPlaceholder = '' }: Card): string {
  if (id === 'store') return storeName
  if (id === 'title') return 'GIFT VOUCHER'
  if (id === 'amount') return formatVoucherMoney(voucher.initial_value)
  if (id === 'code') return voucher.code
  if (id === 'expiry') return validity(voucher)
  return id === 'note' ? footer : logoPlaceholder
}

function textShadowFor(color: string): string {
  const channel = (at: number) => Number.parseInt(color.slice(at, at + 2), 16)
  const isLight = (0.299 * channel(1) + 0.587 * channel(3) + 0.114 * channel(5)) / 255 > 0.62
  return isLight ? `0 ${mm(0.26)} ${mm(0.53)} rgba(0,0,0,.6)` : 'none'
}

function renderVoucherElement(
  { id, x, y, w, h, font, align, color }: VoucherPrintElement,
  card: Card,
  qrSvg: string,
): string {
  const cell = voucherCellSize(card.style)
  const [width, height] = [(cell.width * w) / 100, (cell.height * h) / 100]
  const box = (look: string, content: string) =>
    `<div class="gv-field gv-${id}" style="left:${x}%;top:${y}%;width:${w}%;height:${h}%;justify-content:${SIDES[align]};${look}">${content}</div>`

  if (id === 'qr') {
    const side = mm(Math.min(width, height))
    return box(
      '',
      `<div class="${card.style.qrPlate ? 'gv-plate' : ''}" style="width:${side};height:${side}">${qrSvg}</div>`,
    )
  }
  const text = voucherFieldText(id, card)
  if (!text) return id === 'logo' ? box(`background-position:${align} center`, '') : ''
  const [weight, family] = [
    WEIGHTS[id] ?? 400,
    id === 'code' ? "'Courier New',monospace" : `${PAGE_SCRIPTS},Arial,Helvetica,${OUR_SCRIPTS},sans-serif`,
  ]
  const isOneLine = id === 'amount' || id === 'code'
  const size = fittingSize(text, {
    width,
    height,
    size: (cell.height * font) / 100,
    weight,
    family,
    isOneLine,
  })
  return box(
    `font:${weight} ${mm(size)}/${LINE_HEIGHT} ${family};text-align:${align};color:${color};text-shadow:${textShadowFor(color)}`,
    escapeHtml(text),
  )
}

export function renderVoucherCell(
  card: Card,
  qrSvg = buildVoucherQrSvg(card.voucher.code, card.style),
): string {
  const { borderOn, borderWidth, borderColor } = card.style
  const fields = card.fields
    .filter(field => field.enabled)
    .map(field => renderVoucherElement(field, card, qrSvg))
  // A shadow, since browsers round a border to whole pixels.
  const border = borderOn
    ? `<div class="gv-border" style="box-shadow:inset 0 0 0 ${mm(borderWidth)} ${borderColor}"></div>`
    : ''
  return `<div class="gv-card ${card.background}">${fields.join('')}${border}</div>`
}
