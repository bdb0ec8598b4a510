import { formatRupees } from '../../../common/money'
import type { ClosedRegister } from '../../data/registers/closeRegister'
import { Button } from '../../ui/controls/Button'
import { Dialog } from '../../ui/layers/Dialog'
import { Difference } from './CloseSummary'

/** The result of the count, which blind counters learn here too. */
export function ClosedRegisterDialog({ closed, onDone }: { closed: ClosedRegister; onDone: () => void }) {
  const { register, summary } = closed
  const counted = Number(register.closing_cash)
  return (
    <Dialog
      title="Register closed"
      size="sm"
      keepOpen
      onClose={onDone}
      footer={
        <Button size="lg" autoFocus onClick={onDone}>
          Done
        </Button>
      }
    >
      <dl className="grid grid-cols-[minmax(0,1fr)_auto] gap-x-4 gap-y-2 tabular-nums">
        <dt className="text-muted">Total Sales</dt>
        <dd className="text-right">{formatRupees(summary.totalSalesAmount)}</dd>
        <dt className="text-muted">Total counted</dt>
        <dd className="text-right">{formatRupees(counted)}</dd>
      </dl>
      <Difference counted={counted} expected={summary.expectedBalance} />
    </Dialog>
  )
}
