/*
 * Builds the HTML for address labels, delivery notes and fragile stickers. Each cell holds a
 * function instead of finished HTML, so the markup of a long run is made only for the pages that
 * are drawn. Names, addresses, phones and notes are escaped as they enter the markup, while tag
 * expects HTML that is ready. Labels and notes share shownBalance, so they agree on whether a
 * balance appears and how it stands.
 */
import { formatCurrency } from '../../../../common/receipt/amounts'
import { escapeHtml } from '../../../../common/text/escapeHtml'
import type { Recipient } from '../book/printAddress'
import { defaultSenderShopName, WEB_ADDRESS } from '../defaults'

export interface AddressLabelItem extends Recipient {
  /** Above zero he owes, below zero he is in credit. */
  balance?: number | null
  /**
   * Boxes in this delivery, one label for each.
   */
  copies: number
  /**
   * Number on the first label: startBox 4 with 3 copies prints BOX 4, BOX 5 and BOX 6.
   */
  startBox: number
}

export interface LabelOptions {
  showBalance: boolean
  showFooterPhones: boolean
  showBoxNumbers: boolean
  printSummary: boolean
  printFragile: boolean
  /**
   * Empty means no bill number, and its pill is left out.
   */
  billId: string
  note: string
  businessName: string
  phone1: string
  phone2: string
}

/** What stands in one cell. Cells of one `shape` differ in their box number only, and so are fitted once. */
export interface Cell {
  /**
   * Fitted styles are copied between cells of one shape by position, so these cells must hold the
   * same elements in the same order.
   */
  shape: string
  html: () => string
}

/**
 * Whitespace does not count but case does: "SEA VIEW" and "SEAVIEW" give one key, "Sea View"
 * another. The phone plays no part, so two entries that differ only there are one address.
 */
export const addressKeyOf = ({ shopName, street, city }: Recipient) =>
  [shopName, street, city].join('-').replace(/\s/g, '')

export function standingOf(balance: number | null | undefined): 'due' | 'credit' | 'zero' {
  // Remainders of decimal arithmetic, such as 0.1 + 0.2 - 0.3, count as settled. A missing balance
  // is zero as well.
  if ((balance ?? 0) > 0.0001) return 'due'
  return (balance ?? 0) < -0.0001 ? 'credit' : 'zero'
}

/**
 * Upper case comes first, so that it changes the text and not the entities that escaping puts in.
 */
export const upperHtml = (text: string) => escapeHtml(text.toUpperCase())
const phonesOf = ({ phone1, phone2 }: LabelOptions) => [phone1, phone2].filter(Boolean).join(' / ')
/**
 * An empty string or false yields nothing at all, so a switched-off option leaves no empty box
 * behind.
 */
const tag = (name: string, html: string | false) => (html ? `<div class="${name}">${html}</div>` : '')

function shownBalance({ balance }: AddressLabelItem, { showBalance }: LabelOptions) {
  // Null means that no balance is printed. A true zero still is, under the plain word BALANCE.
  if (!showBalance || typeof balance !== 'number' || !Number.isFinite(balance)) return null
  // The sign moves into the standing: -1200 becomes credit with the amount 1200.
  return { standing: standingOf(balance), amount: formatCurrency(Math.abs(balance)) }
}

const FRAGILE_STICKER = `<div class="fragile">
  <div class="glass"><svg viewBox="0 0 140 240" aria-hidden="true">
    <path fill="currentColor" d="M24 16H116V84C116 122 96 146 70 146S24 122 24 84ZM64 144H76V206H64ZM36 204H104L110 216H30Z"/>
    <ellipse fill="currentColor" cx="70" cy="220" rx="42" ry="10"/>
    <path fill="none" stroke="#fff" stroke-width="11" d="M50 30 82 78 46 118 86 148"/>
  </svg></div>
  <div class="warnings">
    <div lang="si">බිඳෙන සුලුයි</div>
    <div>FRAGILE</div>
    <div lang="si">නැමීම්, තැලීම්, ගැස්සීම් වලින් ආරක්ෂා කරන්න.</div>
    <div>Please Handle With Care</div>
    <div lang="si">කරුණාකර පරිස්සමෙන් භාවිත කරන්න.</div>
  </div>
</div>`

const BALANCE_WORDS = { due: 'DUE BALANCE', credit: 'CREDIT BAL', zero: 'BALANCE' }

function generateAddressLabelHTML(item: AddressLabelItem, boxNumber: number, options: LabelOptions): string {
  const balance = shownBalance(item, options)
  // False when the option is off and empty when no phone is set; tag drops both. The delivery note
  // shows its phones whatever this option says.
  const phones = options.showFooterPhones && phonesOf(options)
  return `<div class="label${options.printFragile ? ' with-sticker' : ''}"><div class="card">
    <div class="recipient"><div class="to">TO</div><div class="shop">${upperHtml(item.shopName)}</div></div>
    <div class="body">
      <div class="address">
        ${tag('street', upperHtml(item.street))}${tag('to-city', upperHtml(item.city))}
        <div class="tel"><i>☎</i><small>TEL:</small><b>${escapeHtml(item.phone || 'NO PHONE')}</b></div>
      </div>
      <div class="side">
        ${balance ? tag(`balance ${balance.standing}`, tag('word', BALANCE_WORDS[balance.standing]) + tag('amount', balance.amount)) : ''}
        <div class="pills">
          ${tag('pill', upperHtml(options.note))}${tag('pill', options.billId && `BILL: ${upperHtml(options.billId)}`)}
          ${tag('box', options.showBoxNumbers && `BOX ${boxNumber}`)}
        </div>
      </div>
    </div>
    <div class="footer">
      <div class="sender">
        <div class="from">FROM</div><b>${upperHtml(options.businessName || 'BUSINESS')}</b>
        ${tag('phones', phones && `• TEL: ${escapeHtml(phones)}`)}
      </div>
      ${tag('badge', escapeHtml(WEB_ADDRESS.toLowerCase()))}
    </div>
  </div>${options.printFragile ? FRAGILE_STICKER : ''}</div>`
}

const NOTE_ENDINGS = { due: ' (DUE)', credit: ' (CREDIT)', zero: '' }

/** Its total counts every box of the order so far, also those of earlier deliveries. */
function generateDeliveryOrderNoteHTML(item: AddressLabelItem, options: LabelOptions): string {
  // With startBox 4 and 3 copies the last box is 6, and the note reads 6 BOXES (BOX 1 – 6).
  const endBox = item.startBox + item.copies - 1
  const [balance, phones] = [shownBalance(item, options), phonesOf(options)]
  // Escapes the value itself, so callers pass plain text; escaping it before would show the
  // entities on paper.
  const row = (name: string, value: string) =>
    `<div class="row"><small>${name}</small><b>${escapeHtml(value)}</b></div>`
  const rows = [
    row(
      'FROM (SENDER)',
      (options.businessName || defaultSenderShopName).toUpperCase() + (phones && ` • ☎ ${phones}`),
    ),
    row('TO (SHOP)', item.shopName.toUpperCase()),
    row('ADDRESS', [item.street, item.city].filter(Boolean).join(', ').toUpperCase()),
    row('PHONE', item.phone),
    balance ? row('BALANCE', balance.amount + NOTE_ENDINGS[balance.standing]) : '',
  ].join('')
  const half = (copy: string) => `<div class="half"><div class="sum-copy">
    <div class="head">
      <b>DELIVERY ORDER NOTE — ${copy}</b>
      <div class="dispatch">DISPATCH: ${endBox} ${endBox === 1 ? 'BOX' : 'BOXES'} (BOX 1 – ${endBox})</div>
    </div>${rows}
  </div></div>`
  return `<div class="note">${half('OFFICE COPY')}${half('DRIVER COPY')}</div>`
}

/** The boxes of each address in their order, then its note. An address that comes twice gets one, for the later entry. */
export function addressCells(items: readonly AddressLabelItem[], options: LabelOptions): Cell[] {
  // The later of two equal keys overwrites the earlier. Without printSummary the map is empty and
  // only labels come out.
  const unnoted = new Map(options.printSummary ? items.map(item => [addressKeyOf(item), item]) : [])
  return items.flatMap((item, place) => {
    const labels = Array.from({ length: item.copies }, (_, box) => ({
      shape: `label-${place}`,
      html: () => generateAddressLabelHTML(item, item.startBox + box, options),
    }))
    const noted = unnoted.get(addressKeyOf(item))
    if (!noted) return labels
    // Deleting the key puts the single note after the first entry of the address. With A (boxes 1
    // and 2), B, then A (boxes 3 and 4), the order is A1, A2, note for A with 4 boxes, B and its
    // note, A3, A4.
    unnoted.delete(addressKeyOf(item))
    return [...labels, { shape: `note-${place}`, html: () => generateDeliveryOrderNoteHTML(noted, options) }]
  })
}

/**
 * All stickers share one shape, so one is measured and the rest take over its styles.
 */
export const fragileCells = (count: number): Cell[] =>
  Array.from({ length: count }, () => ({ shape: 'sticker', html: () => FRAGILE_STICKER }))
