/*
 * Times the making of a voucher PDF against drawing only the squares of its codes, then looks at
 * how long the page is blocked meanwhile. For that a timer ticks while batches of 600 and 5,000
 * are made, and the gaps between ticks show the waits.
 */
import { test } from 'vitest'
import { renderVoucherPdf } from '../app/backoffice/vouchers/print/sheets/voucherPdf'
import { createPdf } from '../app/documents/createPdf'
import { qrRows } from '../app/printing/receipts/billQr'
import { cleanPrintSettings } from '../common/vouchers/printSettings'
import { compare } from './compare'

const options = { design: cleanPrintSettings({ defaultId: 'mint' }), storeName: 'Perera Stores', logo: '' }

const batchOf = (length: number) =>
  Array.from({ length }, (_, index) => ({
    code: `GV-7K2M-X9QD-${String(index).padStart(4, '0')}`,
    initial_value: 5000,
    expiry_date: '2027-12-31',
    customer_name: null,
  }))

/** Nothing but the black squares of the codes, in one go. */
async function bareCodes(vouchers: readonly { code: string }[]) {
  const pdf = await createPdf({ floatPrecision: 2, compress: false })
  for (const [index, { code }] of vouchers.entries()) {
    // Six codes to a page, each 30 units below the one before: index 8 is the third on the second
    // page and starts at 60.
    if (index % 6 === 0) pdf.addPage()
    for (const [y, row] of qrRows(code).entries())
      for (const [x, isDark] of row.entries()) if (isDark) pdf.rect(x, y + (index % 6) * 30, 1, 1, 'F')
  }
  return pdf.output('blob')
}

test('a batch of vouchers goes into a PDF while the page still answers', async () => {
  const vouchers = batchOf(600)
  await compare(
    '600 vouchers as PDF',
    { ours: () => renderVoucherPdf(vouchers, options), bare: () => bareCodes(vouchers) },
    2,
  )

  for (const count of [600, 5000]) {
    const ticks = [performance.now()]
    const clock = setInterval(() => ticks.push(performance.now()))
    const { size } = await renderVoucherPdf(batchOf(count), options)
    clearInterval(clock)
    // Closes the last gap, in which the timer may not have had its turn.
    ticks.push(performance.now())
    // Each tick less the one before it, longest first. Ticks at 0, 4, 30 and 35 give 26, 5 and 4,
    // and the middle entry, 5, is the usual wait.
    const waits = ticks
      .slice(1)
      .map((tick, index) => tick - (ticks[index] ?? 0))
      .sort((a, b) => b - a)
    const ms = (at: number) => `${waits[at]?.toFixed(0)} ms`
    console.log(
      `${count} vouchers, ${(size / 1e6).toFixed(1)} MB: a key waits ${ms(waits.length >> 1)}, the two longest times ${ms(0)} and ${ms(1)}`,
    )
  }
})
