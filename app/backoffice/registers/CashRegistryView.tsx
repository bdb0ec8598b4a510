import { useState } from 'react'
import { buildXReportPayload } from '../../../common/register/registerReport'
import { registerKeyOf } from '../../../common/register/registers'
import { usePermissions } from '../../auth/permissions'
import type { ClosedRegister } from '../../data/registers/closeRegister'
import { getRegisterHistory } from '../../data/registers/currentSession'
import { resolveCashRegistrySession } from '../../data/registers/registry'
import type { RegisterSession } from '../../data/registers/session'
import { useLive } from '../../storage/live/useLive'
import { useRecordsComing } from '../../storage/live/useRecordsComing'
import { lock } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { Notice } from '../../ui/lists/ListNotice'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { CloseForm } from './forms/CloseForm'
import { type Direction, MovementForm } from './forms/MovementForm'
import { OpenForm } from './forms/OpenForm'
import { CurrentRegister } from './page/CurrentRegister'
import { RegisterHistory } from './page/RegisterHistory'
import { RegisterDetails } from './report/RegisterDetails'
import { useXReportPrint } from './useXReportPrint'

async function readRegistry() {
  const [current, history] = await Promise.all([resolveCashRegistrySession(), getRegisterHistory()])
  return { current, history }
}

/** The drawers of this branch: the one that is open, and what became of the former ones. */
export function CashRegistryView() {
  const isCashier = usePermissions().userRole === 'cashier'
  const { data, forms } = useLive(['cash_registers'], readRegistry)
  const printer = useXReportPrint()
  const [form, setForm] = useState<'open' | 'close' | Direction | null>(null)
  /** The register that a form was opened for: what was counted never goes to one that was opened meanwhile. */
  const [target, setTarget] = useState<RegisterSession | null>(null)
  const [opened, setOpened] = useState<RegisterSession | null>(null)
  const { current, history = [] } = data ?? {}
  // Nobody opens a drawer on a new device before it knows of those that are open.
  const areComing = useRecordsComing(data?.history.length === 0) !== false
  const register = target ?? current
  const shown = opened && (history.find(row => registerKeyOf(row) === registerKeyOf(opened)) ?? opened)
  const leaveForm = () => setForm(null)

  function show(register: RegisterSession | null) {
    printer.setFault('')
    setOpened(register)
  }

  const action = (label: string, next: typeof form) => ({
    label,
    onSelect() {
      setTarget(current ?? null)
      setForm(next)
    },
  })

  function showClosed({ register, summary }: ClosedRegister) {
    show(register)
    // What was typed for its drawer can be booked no more.
    setTarget(null)
    const report = buildXReportPayload(register, summary)
    void printer.print(report, 'Register closed. Print failed', { isPressed: false })
  }

  const reprint = {
    isBusy: printer.isBusy,
    run: (register: RegisterSession) => void printer.print(buildXReportPayload(register)),
  }

  // The home page offers him none. Back may still lead to the page of whoever worked here before.
  if (isCashier) return <Notice icon={lock} title="You don't have permission to view cash registers." />
  return (
    <div className="grid grid-cols-1 gap-space">
      <Message isFault comesIntoSight>
        {printer.fault}
      </Message>
      {shown ? (
        <RegisterDetails register={shown} reprint={reprint} onBack={() => show(null)} />
      ) : (
        <>
          <PageHeaderActions>
            <ManagementActionsMenu
              items={
                current
                  ? [action('Cash In', 'in'), action('Cash Out', 'out'), action('Close Register', 'close')]
                  : [data && !areComing && action('Open Register', 'open')]
              }
            />
          </PageHeaderActions>
          {data && !areComing && <CurrentRegister register={data.current} />}
          <RegisterHistory
            registers={history}
            forms={areComing ? { ...forms, status: 'coming' } : forms}
            reprint={reprint}
            onOpen={show}
          />
        </>
      )}
      {/* They stay while they are not shown, and so does what was typed into them, until the page is left. */}
      <OpenForm isShown={form === 'open'} onClose={leaveForm} />
      {register && (
        <div key={registerKeyOf(register)} hidden>
          <MovementForm
            register={register}
            direction={form === 'in' || form === 'out' ? form : null}
            onTurn={setForm}
            onClose={leaveForm}
          />
          <CloseForm
            register={register}
            isShown={form === 'close'}
            onClosed={showClosed}
            onClose={leaveForm}
          />
        </div>
      )}
    </div>
  )
}
