/*
 * Shows the state of the current drawer: a short notice when there is none, otherwise its running
 * figures and latest movements. Both the figures and the movements come from one summary, so until
 * that is there the card shows just whose drawer it is and since when.
 */
import type { RegisterSession } from '../../../data/registers/session'
import { Card } from '../../../ui/controls/Card'
import { Dot } from '../../../ui/controls/State'
import { describeDrawer } from '../describeDrawer'
import { amountRow, FigureRows, gainRow, ifAny, lossRow } from '../FigureRows'
import { useRegisterSummary } from '../useRegisterSummary'
import { Movements, movementsOf } from './Movements'

const RECENT = 5

export function CurrentRegister({ register }: { register: RegisterSession | null }) {
  // Called before the test for null, because a hook may not be skipped on some renders; it
  // therefore has to accept a missing register.
  const summary = useRegisterSummary(register)
  if (!register) {
    return (
      <Card title="Register is Closed" icon={<Dot />}>
        <p className="text-muted">Open the register to start tracking cash</p>
      </Card>
    )
  }
  // The movements are read from the session inside the summary, not from the prop, so that they
  // match the figures beside them. As movementsOf sorts the newest first, slice keeps the latest:
  // of 8 movements the first 5 remain, and the list is headed with a count of 5.
  const movements = summary ? movementsOf(summary.session).slice(0, RECENT) : []
  return (
    <div className="grid items-start gap-space wide:auto-cols-fr wide:grid-flow-col">
      <Card title="Register Open" icon={<Dot tone="good" />} className="min-w-0">
        <p className="text-muted text-sm [overflow-wrap:anywhere]">{describeDrawer(register)}</p>
        {summary && (
          <div className="mt-3">
            <FigureRows
              rows={[
                amountRow('Opening Balance', summary.openingBalance),
                ifAny(amountRow, 'Recall cash adjustment', summary.recallAdjustment),
                gainRow('Cash from Sales', summary.cashFromSales),
                ifAny(gainRow, 'Customer payments (cash)', summary.customerCashPaymentsTotal),
                ifAny(lossRow, 'Expenses', summary.totalExpenses),
                ifAny(lossRow, 'Cash Refunds', summary.cashRefundAmount),
                amountRow('Cash in Hand', summary.cashInHand),
                gainRow('Cash In', summary.cashIn),
                lossRow('Cash Out', summary.cashOut),
                amountRow('Expected Balance', summary.expectedBalance, { rank: 'total' }),
              ]}
            />
          </div>
        )}
      </Card>
      {movements.length > 0 && <Movements title="Recent Movements" movements={movements} />}
    </div>
  )
}
