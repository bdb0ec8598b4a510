import { useState } from 'react'
import { formatQuantity, formatRupees, readCents, toRupees } from '../../../common/money'
import { formatRegisterTime } from '../../../common/register/registerReport'
import type { StoredSale } from '../../../common/sale/records'
import { firstText } from '../../../common/text/cleanText'
import { Button } from '../../ui/controls/Button'
import { CopyBillNumber } from '../../ui/controls/CopyBillNumber'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Dialog } from '../../ui/layers/Dialog'
import { List } from '../../ui/lists/List'
import {
  computeBillDisplayTotals,
  parseOriginalBillSnapshot,
  type ShownBill,
  useBillDetail,
} from '../sales/billDetail'
import { amountRow, FigureRows, FigureSection, ifAny, lossRow } from './FigureRows'

interface EditedBillsModalProps {
  bills: readonly StoredSale[]
  onClose: () => void
}

/** The bills of a register that were changed after they were paid. */
export function EditedBillsModal({ bills, onClose }: EditedBillsModalProps) {
  const [opened, setOpened] = useState<StoredSale | null>(null)
  return (
    <>
      <Dialog title="Edited Bills" onClose={onClose}>
        <List
          items={bills}
          getKey={(_, position) => position}
          empty={{ title: 'No edited bills in this session' }}
          renderItem={bill => (
            <div className="flex items-center gap-2">
              <CopyBillNumber number={bill.sale_number} />
              <button type="button" className="ui-row min-w-0 flex-1" onClick={() => setOpened(bill)}>
                <span className="flex-1 text-muted text-sm">{formatRegisterTime(bill.created_at)}</span>
                <span className="font-semibold tabular-nums">{formatRupees(bill.total_amount)}</span>
              </button>
            </div>
          )}
        />
      </Dialog>
      {opened && <BeforeAndAfter sale={opened} onBack={() => setOpened(null)} />}
    </>
  )
}

function BeforeAndAfter({ sale, onBack }: { sale: StoredSale; onBack: () => void }) {
  const { detail, isLoading } = useBillDetail(sale, null)
  const original = parseOriginalBillSnapshot(detail?.bill.original_bill_data)
  return (
    <Dialog
      title={`Bill ${sale.sale_number || 'N/A'}`}
      size="lg"
      onClose={onBack}
      footer={
        <Button variant="quiet" onClick={onBack}>
          Back
        </Button>
      }
    >
      {isLoading || !detail ? (
        <LoadingArea label="Loading bill..." />
      ) : (
        <div className="grid gap-x-8 gap-y-5 sm:grid-cols-2">
          <FigureSection title="Edited Bill (Current)">
            <Bill bill={detail.bill} />
          </FigureSection>
          <FigureSection title="Original Bill (Before Edit)">
            {original ? (
              <Bill bill={original} />
            ) : (
              <p className="text-muted">Original bill data not available</p>
            )}
          </FigureSection>
        </div>
      )}
    </Dialog>
  )
}

function Bill({ bill }: { bill: ShownBill }) {
  const { subtotal, itemDiscounts, billDiscount, exchangeReturns, tax, total } =
    computeBillDisplayTotals(bill)
  return (
    <>
      <FigureRows
        rows={[
          amountRow('Subtotal', subtotal),
          lossRow('Discount', toRupees(readCents(itemDiscounts) + readCents(billDiscount))),
          ifAny(lossRow, 'Exchange return', exchangeReturns),
          ifAny(amountRow, 'Tax', tax),
          amountRow('Total', total, { rank: 'total' }),
        ]}
      />
      <ul className="grid grid-cols-1 gap-2 border-line border-t pt-3">
        {bill.items.map((line, position) => (
          <li key={position.toString()} className="flex justify-between gap-4">
            <div className="min-w-0 [overflow-wrap:anywhere]">
              {firstText(line.product_name, line.name, 'Item')}
              <p className="text-muted text-sm">
                Code: {firstText(line.item_code)} · Qty: {formatQuantity(line.quantity ?? line.qty ?? 1)}
                {readCents(line.discount_amount) > 0 && ` · Disc: -${formatRupees(line.discount_amount)}`}
              </p>
            </div>
            <span className="tabular-nums">{formatRupees(line.line_total)}</span>
          </li>
        ))}
      </ul>
    </>
  )
}
