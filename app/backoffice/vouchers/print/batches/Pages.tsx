/*
 * Previews the pages of a print job, a few at a time, below one chip for each amount with its
 * background. The vouchers and options are built into a single job, which every preview shares and
 * from which it picks its page by number. The button changes only how many numbers are listed, so
 * the job is not built again for it.
 */
import { useMemo, useState } from 'react'
import { sortedAmountKeys, voucherBackgroundPalette } from '../../../../../common/vouchers/backgrounds'
import { formatVoucherMoney, type GiftVoucher } from '../../../../../common/vouchers/voucher'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { PrintPagePreview } from '../sheets/PrintPagePreview'
import { backgroundIdOf, buildVoucherSheets, type VoucherPrintOptions } from '../sheets/voucherSheets'

const PAGES_AT_ONCE = 6

/** The first pages that will come out, under the background of each amount. */
export function Pages({
  vouchers,
  options,
}: {
  vouchers: readonly GiftVoucher[]
  options: VoucherPrintOptions
}) {
  const [wanted, setWanted] = useState(PAGES_AT_ONCE)
  // Both memos compare by identity: a caller that passes a new array or options object on each
  // render has the sheets built again each time.
  const job = useMemo(() => buildVoucherSheets(vouchers, options), [vouchers, options])
  const amounts = useMemo(() => sortedAmountKeys(vouchers.map(voucher => voucher.initial_value)), [vouchers])
  const total = job.sheets.length
  // Page numbers count from 1 and stop at the last sheet: 6 wanted of 4 gives 1 to 4, and 12
  // wanted of 15 gives 1 to 12 with the button still shown.
  const numbers = Array.from({ length: Math.min(wanted, total) }, (_, index) => index + 1)

  function backgroundName(amount: string): string {
    const id = backgroundIdOf(options.design, amount)
    return id ? voucherBackgroundPalette(id).name : 'Custom image'
  }

  return (
    <div className="grid grid-cols-1 gap-3">
      <div className="flex flex-wrap gap-2">
        {amounts.map(amount => (
          <Chip key={amount}>{`${formatVoucherMoney(amount)} · ${backgroundName(amount)}`}</Chip>
        ))}
      </div>
      {numbers.map(number => (
        <PrintPagePreview key={number} job={job} number={number} />
      ))}
      {wanted < total && (
        <Button variant="quiet" onClick={() => setWanted(wanted + PAGES_AT_ONCE)}>
          {`Show more pages (${wanted} of ${total})`}
        </Button>
      )}
    </div>
  )
}
