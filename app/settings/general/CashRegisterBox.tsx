/*
 * Shows the current register with its cashier and opening time, and offers to change it where that
 * is possible. One live read supplies the session, the open registers and the user names together,
 * so the box never shows a register without its cashier's label. The change itself happens
 * elsewhere: this box only asks for it and then tells its parent to leave.
 */
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { usePermissions } from '../../auth/permissions'
import { useAuth } from '../../auth/session'
import { readUserNames } from '../../data/records/userNames'
import { getAllOpenRegisters, getCurrentSession } from '../../data/registers/currentSession'
import { askForRegisterChange } from '../../data/registers/registerChange'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Facts } from '../../ui/lists/Facts'

async function readRegisters(self: Record<string, unknown>) {
  // If one of the three reads fails, all of them count as failed and the box shows the error.
  const [current, open, names] = await Promise.all([
    getCurrentSession(),
    getAllOpenRegisters(),
    readUserNames(self),
  ])
  // A cashier without a known name appears by number, such as "User 7". Without a session the text
  // is meaningless, but it is then not rendered.
  const cashier = names.get(String(current?.cashier_id)) ?? `User ${current?.cashier_id}`
  return { current, cashier, isAnyOpen: open.length > 0 }
}

/** The register that this till sells into. */
export function CashRegisterBox({ onLeave }: { onLeave: () => void }) {
  const { user } = useAuth()
  const { isOwnerOrAdmin } = usePermissions()
  const { data, error } = useLive(['cash_registers', 'users'], () => readRegisters({ ...user }))
  const current = data?.current
  // Owners and admins may choose as soon as any register is open; others need a current one. With
  // one open register and none selected, an admin sees the button and a cashier does not. It stays
  // hidden for both until the data is there.
  const mayChange = isOwnerOrAdmin ? data?.isAnyOpen : Boolean(current)

  // The request comes first, then `onLeave` lets the parent close what surrounds this box.
  function change() {
    askForRegisterChange()
    onLeave()
  }

  return (
    <div className="flex min-h-18 items-center justify-between gap-4 rounded-control border border-line px-3 py-2.5">
      <div className="min-w-0">
        <Message isFault>{error}</Message>
        {current && (
          <div className="grid gap-1.5">
            {current.register_number && (
              <p className="font-semibold [overflow-wrap:anywhere]">Register #{current.register_number}</p>
            )}
            <Facts
              facts={[
                ['Cashier:', data.cashier],
                ['Opened:', formatApiDateTime(current.opened_at, { hour12: true })],
              ]}
            />
          </div>
        )}
        {data && !current && (
          <p className="text-muted text-sm">
            No register selected.{' '}
            {mayChange ? 'Click Change to select one.' : 'Open a register from the POS to continue.'}
          </p>
        )}
      </div>
      {mayChange && (
        <Button variant="quiet" onClick={change}>
          Change
        </Button>
      )}
    </div>
  )
}
