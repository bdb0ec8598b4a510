/*
 * Builds the sheet for the standalone page: for each parcel one label per copy, and a delivery
 * summary if that option is on. The cells carry functions instead of finished HTML, so a label or
 * summary is put together only when its html is called.
 */
import { sumOf } from '../../../../common/money'
import { escapeHtml } from '../../../../common/text/escapeHtml'
import { defaultSenderShopName, PHONE_1, PHONE_2 } from '../defaults'
import { addressKeyOf, upperHtml } from '../sheets/cells'
import { ADDRESS_LABEL_LAYOUTS } from '../sheets/layouts'
import type { Sheet } from '../sheets/sheet'
import type { Parcel } from './localBook'
import styles from './simpleSheet.css?raw'

export interface SimpleOptions {
  footerPhones: boolean
  boxNumbers: boolean
  summary: boolean
}

/**
 * With 2 copies the tags read BOX 1 OF 2 and BOX 2 OF 2; a single copy is just BOX 1.
 */
function labelHtml(
  { shopName, street, city, phone, copies }: Parcel,
  box: number,
  options: SimpleOptions,
): string {
  const phones = options.footerPhones ? [PHONE_1, PHONE_2].filter(Boolean) : []
  return `<div class="label">
    <div class="card">
      <div class="one-line name">${upperHtml(shopName)}</div>
      <div class="street">${upperHtml(street)}</div>
      <div class="one-line city">${upperHtml(city)}</div>
      <div class="one-line tel"><b>TEL:- </b>${upperHtml(phone || 'NO PHONE')}</div>
    </div>
    <div class="band">
      <b>${upperHtml(defaultSenderShopName)}</b>
      <div>${phones.map(number => `<span>${escapeHtml(number)}</span>`).join('')}</div>
    </div>
    ${options.boxNumbers ? `<b class="tag">BOX ${box}${copies > 1 ? ` OF ${copies}` : ''}</b>` : ''}
  </div>`
}

function summaryHtml({ shopName, street, city, phone }: Parcel, total: number): string {
  // The name goes into the markup as it is, so it may only be a fixed text; values pass through
  // upperHtml.
  const row = (name: string, value: string) => `<div class="row"><b>${name}</b>${upperHtml(value)}</div>`
  const half = `<div class="half"><div class="sum-copy">
    <div class="head">DELIVERY ORDER SUMMARY<span>TOTAL BOX: ${total}</span></div>
    ${row('SHOP NAME:', shopName)}${row('ADDRESS:', `${street}, ${city}`)}${row('PHONE:', phone)}
  </div></div>`
  // The same half appears twice, so one summary cell holds two equal copies.
  return `<div class="summary"><div>${half}${half}</div></div>`
}

/** Two labels to a page, always counted from box 1. Equal addresses share one summary, after the first of them. */
export function simpleSheet(parcels: readonly Parcel[], options: SimpleOptions): Sheet {
  const cells = parcels.flatMap(parcel => {
    const labels = Array.from({ length: parcel.copies }, (_, box) => ({
      shape: `label-${parcel.position}`,
      html: () => labelHtml(parcel, box + 1, options),
    }))
    // The parcel is compared by identity with the first of its equals, so only that one adds the
    // summary. Two parcels for the same address with 2 and 1 copies give two labels, a summary
    // with a total of 3, then one label that starts again at box 1.
    const equals = parcels.filter(other => addressKeyOf(other) === addressKeyOf(parcel))
    if (!options.summary || equals[0] !== parcel) return labels
    return [
      ...labels,
      {
        shape: `summary-${parcel.position}`,
        html: () =>
          summaryHtml(
            parcel,
            sumOf(equals, one => one.copies),
          ),
      },
    ]
  })
  return { title: 'Print Addresses', cells, layout: ADDRESS_LABEL_LAYOUTS[0], styles }
}
