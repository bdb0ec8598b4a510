/*
 * Builds the public web page of a bill, and the message pages shown in its place. The stored
 * template is normalized to settings, the sale becomes the same receipt shape that the shop's
 * receipts use, and the settings then decide which parts appear. Pieces that are switched off or
 * empty come out as false or empty text in the templates. Every page goes through one frame with
 * the head and the style.
 */
import { toRupees } from '../../common/money'
import { formatCurrency, formatDeduction, formatReceiptAmount } from '../../common/receipt/amounts'
import { paymentFigures, sumRows } from '../../common/receipt/figures'
import type { ReceiptItem } from '../../common/receipt/receiptPayload'
import {
  normalizeReceiptSettings,
  type ReceiptSettings,
  readTemplate,
} from '../../common/receipt/receiptSettings'
import { toReceipt } from '../../common/receipt/toReceipt'
import { grossCents } from '../../common/receipt/totals'
import type { Branch, Business } from '../../common/records/kinds'
import { internationalPhone } from '../../common/text/phone'
import { isSocialLink, SOCIAL_LINKS, type SocialLink } from '../../common/text/socialLinks'
import { type Html, html } from '../http/html'
import type { Bill } from './findBill'
import { PAGE_STYLE } from './pageStyle'

interface Shop {
  /** The receipt template as it is stored. */
  template: unknown
  business?: Business
  branch?: Branch
}

/** The bill as the shop's receipts show it, without the cashier and what the customer owes: anybody may look on. */
export function billPage({ sale, items }: Bill, { template, business, branch }: Shop): Html {
  const settings = normalizeReceiptSettings(readTemplate(template))
  // The receipt shape asks for a cashier and exchange details; they are passed empty, so the page
  // has none to show.
  const receipt = toReceipt(
    { ...sale, items },
    { settings, business, branch },
    { cashier: '', customerName: String(sale.customer_name ?? ''), exchangeDetails: null },
  )
  const name = settings.show_business_name ? receipt.businessName : ''
  // The heading puts its own # before the number, so those already there are cut: ##12 becomes 12.
  const number = receipt.saleNumber.replace(/^#+/, '')
  // A total below zero is a refund in itself. A bill that was refunded but has a total of zero or
  // more keeps the title Bill and gets the mark Refunded below.
  const title = `${receipt.total < 0 ? 'Refund' : 'Bill'} #${number}`
  // Needs both the setting and a text, so a shop without an address leaves no empty paragraph.
  const line = (isShown: boolean, text: string) => isShown && text && html`<p class="muted">${text}</p>`
  const row = ([label, amount]: [string, string]) =>
    html`<div class="pair"><span class="muted">${label}</span><span class="amount">${amount}</span></div>`

  return page(
    name ? `${title} · ${name}` : title,
    html`<header>
${settings.logo_preview && html`<img src="${settings.logo_preview}" alt="">`}
${name && html`<h1>${name}</h1>`}
${line(settings.show_branch_name, receipt.branchName)}
${line(settings.show_business_address, receipt.businessAddress)}
${settings.show_business_phone && receipt.businessPhone && html`<a class="muted" href="tel:${receipt.businessPhone}">${receipt.businessPhone}</a>`}
${line(settings.show_business_email, receipt.businessEmail)}
${line(settings.show_business_tax, receipt.businessTax && `Tax: ${receipt.businessTax}`)}
</header>
<section class="card">
<div class="pair"><h2>${title}</h2>${settings.show_date && html`<span class="muted">${receipt.date}</span>`}</div>
${receipt.customerName && html`<p class="muted">${receipt.customerName}</p>`}
${receipt.total >= 0 && receipt.is_refund && html`<p><span class="mark">Refunded</span></p>`}
${settings.show_items && receipt.items.length > 0 && html`<ol>${receipt.items.map(item => itemRow(item, settings, receipt.is_refund))}</ol>`}
<div class="sums">
${sumRows(receipt, settings).map(row)}
${settings.show_total && html`<div class="pair total"><span>Total</span><span class="amount">${formatCurrency(receipt.total)}</span></div>`}
${paymentFigures(receipt, settings).map(({ method, amount }) => row([method, formatReceiptAmount(amount)]))}
</div>
</section>
<footer>
${settings.show_footer_message && html`<p>${receipt.footer}</p>`}
${socialButtons(branch)}
</footer>`,
  )
}

/** The lines add up to the subtotal: before their discounts, which are taken off below it, except on a refund. */
function itemRow(item: ReceiptItem, { show_item_code }: ReceiptSettings, isRefund: boolean): Html {
  // For 2 × 100 with a discount the line shows 200, and the discount stands only in the details;
  // on a refund the line's own total is shown.
  const amount = isRefund ? item.total : toRupees(grossCents(item))
  // Parts that are switched off, missing or empty are filtered out before joining, so no separator
  // is left standing alone.
  const details = [
    `${item.quantity} × ${formatReceiptAmount(item.price)}`,
    item.discount !== 0 && `Discount ${formatDeduction(item.discount)}`,
    item.variant_name,
    item.validity_note,
    show_item_code && item.item_code,
    item.warranty && `Warranty: ${item.warranty}`,
  ]
  // The return is tested first: an item with both flags is marked as Exchange return.
  const mark = item.is_exchange_return ? 'Exchange return' : item.is_exchange && 'Exchange'
  return html`<li>
<div class="pair"><span>${item.name || 'Item'}</span><span class="amount">${formatReceiptAmount(amount)}</span></div>
<p class="muted">${details.filter(Boolean).join(' · ')}</p>
${mark && html`<span class="mark">${mark}</span>`}
</li>`
}

/** Checked here again: a stored link may be older than the rule. */
function socialButtons(branch?: Branch): Html | false {
  const buttons = Object.entries(SOCIAL_LINKS).flatMap(([key, name]) => {
    // A missing branch, list or link becomes an empty text here, which lets the check below run on
    // a string in every case.
    const link = String(branch?.social_media_links?.[key] ?? '').trim()
    if (!isSocialLink(key as SocialLink, link)) return [] // a key of SOCIAL_LINKS
    // A link that passed the check but does not start with http or https is treated as a phone
    // number. WhatsApp addresses take the number without the plus, so the first character is cut:
    // +94770000000 becomes 94770000000.
    const address = /^https?:/i.test(link) ? link : `https://wa.me/${internationalPhone(link).slice(1)}`
    return [html`<a class="button" rel="noopener" href="${address}">${name}</a>`]
  })
  // Without a single button it gives false, so that no empty nav is put on the page.
  return buttons.length > 0 && html`<nav>${buttons}</nav>`
}

/**
 * The empty href leads to the address already open, so Try again asks for the same bill. The
 * messages below are built once, while the module loads, so this constant has to stand above them;
 * page is a function declaration and may stand further down.
 */
const message = (title: string, text: string): Html =>
  page(
    title,
    html`<section class="card message"><h1>${title}</h1><p>${text}</p><a class="button next" href="">Try again</a></section>`,
  )

/** The same words for a wrong number and for one that two bills share. */
export const messagePage = {
  notFound: message(
    'This bill is not here yet',
    'If you have just paid, the shop may still be sending it. Please try again in a few minutes, or compare the number with your receipt.',
  ),
  tooMany: message('One moment, please', 'Many bills were opened from here. Please try again later.'),
  unavailable: message(
    'The bill cannot be shown now',
    'Something went wrong on our side. Please try again in a minute.',
  ),
}

/**
 * The title goes into the head only; callers put their own heading into the content.
 */
function page(title: string, content: Html): Html {
  return html`<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>${PAGE_STYLE}</head><body><main>${content}</main></body></html>`
}
