/*
 * Draws the dialog in which a second person approves a till action by ID card, by PIN or by an
 * owner's login. The possible approvers are read first, and until that read gives a list or an
 * error there is neither a tab nor a footer. All three ways share one task, so a running check
 * disables the tabs and Cancel, and its fault is kept in one place. A check that succeeds hands
 * the approver to the request, which closes this layer; Cancel closes the layer without an
 * approver, and the caller waiting on the request gets null.
 */
import { useMemo, useState } from 'react'
import { AdminMark, CashierCards, Portrait } from '../../backoffice/approval/CashierCards'
import { OWNER_LOGIN_FORM, OwnerLoginForm } from '../../backoffice/approval/OwnerLoginForm'
import { PinPad } from '../../backoffice/approval/PinPad'
import { useEmployeeQrScanner } from '../../backoffice/approval/useEmployeeQrScanner'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { lock } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Tabs } from '../../ui/controls/Tabs'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { type CashierChoice, toCashierChoice } from '../access/signInChoice'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import type { ApprovalAction, ApprovalRequest } from './approvalRequest'
import {
  approvePosActionByEmployeeCard,
  getApproversForPosAction,
  verifyApproverCashierPin,
} from './approvers'

/**
 * Keyed by the whole action type, so a new action does not compile until it has a label. The text
 * in the dialog lowercases it, so "Edit bill" becomes "edit bill" there.
 */
const LABELS: Record<ApprovalAction, string> = {
  refund: 'Refund',
  exchange: 'Exchange',
  edit_bill: 'Edit bill',
  discount: 'Discount',
}

/** Each request begins with nothing typed. */
export function PosActionApprovalModal({ till, data }: { till: Till; data: ApprovalRequest }) {
  // A newer request reaches an open dialog merely as new props. Its different number makes React
  // mount a fresh question, which drops the tab, the chosen approver and the task with its fault.
  // A check still running for the older request keeps that request, whose approval then does
  // nothing.
  return <Question key={data.number} request={data} onCancel={() => closeLayer(till, 'approval')} />
}

/**
 * The scanner hook runs here and not inside a tab, so a card is read whichever tab is shown, and
 * also while the list is loading.
 */
function Question({ request, onCancel }: { request: ApprovalRequest; onCancel: () => void }) {
  const { data, error } = useLive(['employees'], () => getApproversForPosAction(request.action))
  // Memoised on the data, so the choices stay the same objects while only the tab or the task
  // changes.
  const approvers = useMemo(() => data?.map(employee => toCashierChoice(employee, [])) ?? [], [data])
  const [wanted, setWanted] = useState<'pin' | 'password'>('pin')
  const task = useTask()
  // The card is checked before the request hears of it: a refusal thrown by the check skips the
  // approval and ends in the task.
  const approveByCard = async (code: string) =>
    request.approve(await approvePosActionByEmployeeCard(code, request.action))
  useEmployeeQrScanner(code => task.run(() => approveByCard(code), 'This card cannot approve'), {
    isApproval: true,
  })
  // The wish is overruled, not overwritten. With no approvers the password tab shows although
  // "pin" is wanted, and once approvers arrive the PIN tab appears, unless the password was chosen
  // by hand.
  const tab = approvers.length > 0 ? wanted : 'password'
  const label = LABELS[request.action]
  // A failed read counts as known, too: the list is then empty and the owner's login is still
  // offered, instead of a spinner without end.
  const isKnown = Boolean(data || error)
  // The order matters: without approvers the first entry is cut off, so the PIN tab has to stay
  // first.
  const tabs = [
    { id: 'pin' as const, label: 'Authorized cashier', disabled: task.isBusy },
    { id: 'password' as const, label: 'Owner / Admin', disabled: task.isBusy },
  ]
  return (
    <Dialog
      alert
      keepOpen
      busy={task.isBusy}
      size={approvers.length > 1 ? 'lg' : 'md'}
      title={
        <span className="flex items-center gap-2">
          <Icon of={lock} />
          {label} approval required
        </span>
      }
      onClose={onCancel}
      footer={
        // Not before there is something else to focus: a second Enter would cancel.
        isKnown && (
          <>
            <Button variant="quiet" size="lg" disabled={task.isBusy} onClick={onCancel}>
              Cancel
            </Button>
            {tab === 'password' && (
              <Button type="submit" form={OWNER_LOGIN_FORM} size="lg" busy={task.isBusy}>
                {task.isBusy ? 'Checking…' : 'Approve'}
              </Button>
            )}
          </>
        )
      }
    >
      <p className="text-sm">
        You do not have permission for {label.toLowerCase()}. Scan an authorized admin ID card, enter an
        approver PIN, or use owner/admin login.
      </p>
      {isKnown ? (
        <Tabs
          label="Who approves"
          tabs={approvers.length > 0 ? tabs : tabs.slice(1)}
          value={tab}
          onChange={next => {
            // The fault lies in the shared task, so it is cleared with the change of tab.
            // Otherwise a wrong PIN would still be held against the login form.
            setWanted(next)
            task.setFault('')
          }}
        >
          {tab === 'pin' ? (
            <ByPin request={request} task={task} approvers={approvers} />
          ) : (
            <OwnerLoginForm
              loginLabel="Email or username"
              failure="Verification failed"
              hasFocus={approvers.length === 0}
              task={task}
              onVerified={approver_name =>
                request.approve({ type: 'owner_admin', approver_type: 'owner_admin', approver_name })
              }
            />
          )}
        </Tabs>
      ) : (
        <LoadingArea label="Loading…" />
      )}
    </Dialog>
  )
}

/**
 * The task comes from the dialog, so that a PIN being checked also blocks the tabs and Cancel.
 */
interface WayProps {
  request: ApprovalRequest
  task: ReturnType<typeof useTask>
}

function ByPin({ request, task, approvers }: WayProps & { approvers: CashierChoice[] }) {
  const [chosenKey, setChosenKey] = useState<unknown>()
  // The key is kept and not the choice, so a list that was read again gives the current employee.
  // If the chosen one has left it, the first approver takes over.
  const chosen = approvers.find(({ employee }) => employee.pk === chosenKey) ?? approvers[0]
  if (!chosen) return null

  // The PIN pad is keyed by the approver, so another choice also mounts a new pad. The fault is
  // outside the pad and has to be cleared here.
  const choose = ({ employee }: CashierChoice) => {
    setChosenKey(employee.pk)
    task.setFault('')
  }
  const enter = (pin: string) =>
    task.run(
      async () => request.approve(await verifyApproverCashierPin(chosen.employee, pin, request.action)),
      'Incorrect PIN. Try again.',
    )
  const isSeveral = approvers.length > 1
  return (
    <div className={`mt-3 ${isSeveral ? 'cashier-sign-in' : 'grid grid-cols-[minmax(0,1fr)] gap-3'}`}>
      {isSeveral ? (
        <CashierCards
          title="Select approver"
          cashiers={approvers}
          chosen={chosen}
          showsRegisters={false}
          isBusy={task.isBusy}
          onChoose={choose}
          onPress={choose}
        />
      ) : (
        <div className="flex items-center justify-center gap-3 text-ink">
          <span className="text-muted text-sm">Approver</span>
          <Portrait photo={chosen.photo} />
          <strong className="truncate font-semibold">{chosen.name}</strong>
          {chosen.isAdmin && <AdminMark />}
        </div>
      )}
      <PinPad
        key={chosen.employee.pk}
        label="Enter approver PIN"
        onEnter={enter}
        isBusy={task.isBusy}
        fault={task.fault}
      />
    </div>
  )
}
