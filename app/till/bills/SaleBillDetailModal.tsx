import { formatAmount, formatQuantity, formatRupeesCompact } from '../../../common/money'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { Button } from '../../ui/controls/Button'
import { Dialog } from '../../ui/layers/Dialog'
import { ListRow } from '../../ui/lists/List'
import { billChangeInfo } from '../screen/LastBillLine'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** A bill that was paid, to be looked at. */
export function SaleBillDetailModal({
  till,
  data: { bill },
}: {
  till: Till
  data: LayerData['billDetails']
}) {
  const close = () => closeLayer(till, 'billDetails')
  const footer = (
    <>
      <p className="mr-auto self-center text-lg font-semibold tabular-nums">
        Total {formatRupeesCompact(billChangeInfo(bill).total)}
      </p>
      <Button variant="quiet" size="lg" onClick={close}>
        Done
      </Button>
    </>
  )
  return (
    <Dialog title={`Bill #${String(bill.sale_number).replace(/^#/, '')}`} footer={footer} onClose={close}>
      <p className="-mt-2.5 text-sm text-muted">{formatApiDateTime(bill.created_at || bill.sale_date)}</p>
      <div className="ui-list -mx-4">
        {bill.items.map((line, position) => (
          <ListRow
            key={position}
            title={[line.product_name, line.variant_name].filter(Boolean).join(' · ')}
            note={`${formatQuantity(line.quantity)} × ${formatAmount(line.unit_price)}`}
            end={formatAmount(line.line_total)}
          />
        ))}
      </div>
    </Dialog>
  )
}
