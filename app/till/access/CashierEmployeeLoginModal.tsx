/*
 * Shows the dialog that settles who sells at the till, both at a normal sign-in and when the till
 * is locked. A live read supplies the cashiers, from whom one is chosen by hand, by the selected
 * drawer or by place in the list. A PIN, an owner's direct opening and selling under one's own
 * name all go through one runner, which shows failures and calls the flow that enters the till.
 * Each run has its own abort signal, so that a check for a cashier who is no longer chosen cannot
 * open the till.
 */
import { useEffect, useRef, useState } from 'react'
import { authService } from '../../auth/authService'
import { AdminMark, CashierCards, Portrait } from '../../backoffice/approval/CashierCards'
import { PinPad } from '../../backoffice/approval/PinPad'
import { keyOf } from '../../data/records/links'
import { getSelectedCashRegisterNumber } from '../../data/selectedCashier'
import { canUseRegisterOnThisDevice } from '../../foundation/device'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { lock } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Dialog } from '../../ui/layers/Dialog'
import type { LayerData } from '../screen/layerNames'
import type { Till } from '../screen/tillStore'
import { verifyAndStartPosCashierSession } from './cashierPin'
import { clearPosCashierLock, setPosCashierSession, startUnderOwnName } from './cashierSession'
import { cancelSignIn, enterAsCashier } from './registerFlows'
import { type CashierChoice, readSignInChoice, type SignInChoice } from './signInChoice'
import { UnlockForm } from './UnlockForm'

interface CashierEmployeeLoginModalProps {
  till: Till
  data: LayerData['cashierSignIn']
}

/** Asks who sells now. The fourth digit opens the till; an owner opens a drawer that is in use without a PIN. */
export function CashierEmployeeLoginModal({ till, data: asked }: CashierEmployeeLoginModalProps) {
  const { lockedEmployeeId, message = '', isWaiting = false } = asked
  // Only null means an ordinary sign-in. Any other value locks the dialog: no footer, no way to
  // cancel, and no opening without a PIN.
  const isLocked = lockedEmployeeId !== null
  // The dialog may stand open over night: whoever was hired, or has closed his drawer elsewhere, is there at once.
  const { data, error } = useLive(
    ['employees', 'cash_registers'],
    () => readSignInChoice(till, lockedEmployeeId),
    lockedEmployeeId,
  )
  // While waiting, even a list that has been read is held back, so only the loading area shows.
  // Data wins over an error; UNREADABLE is used only when a read failed and there is no data at
  // all.
  const choice = isWaiting ? null : (data ?? (error ? UNREADABLE : null))
  const [chosenKey, setChosenKey] = useState<string>()
  const drawer = getSelectedCashRegisterNumber(till.scope.branch_id)
  const cashiers = choice?.cashiers ?? []
  // Enter is for the holder of the chosen drawer.
  const isForOwner = choice?.isOfNoCashier === true && !chosenKey
  // The order is: the cashier already chosen, then the holder of the selected drawer, then the
  // first in the list. With drawer 3 selected and nobody chosen, the cashier whose register has
  // number 3 comes up. An owner who is no cashier starts with nobody, so that the focus goes to
  // selling as himself.
  const chosen = isForOwner
    ? undefined
    : (cashiers.find(({ employee }) => keyOf(employee) === chosenKey) ??
      cashiers.find(({ register }) => drawer && register?.register_number === drawer) ??
      cashiers[0])
  const [fault, setFault] = useState(message)
  const [isBusy, setBusy] = useState(false)
  /** Ends when another cashier is chosen, or with the dialog. */
  const check = useRef<AbortController | null>(null)

  // The initial state takes the message only once; this brings in a later one while the dialog
  // stays open.
  useEffect(() => setFault(message), [message])
  // The cleanup runs when the locked employee changes as well as on unmounting, so a check begun
  // for the former one no longer enters the till.
  useEffect(() => () => check.current?.abort(), [lockedEmployeeId])
  // Digits are for the one whom the cashier saw when he typed them, whoever joins the list above him.
  if (chosen && keyOf(chosen.employee) !== chosenKey) setChosenKey(keyOf(chosen.employee))

  function choose(cashier: CashierChoice) {
    // The stopped run stays in the ref, so it still clears the busy state when it settles. Until
    // then a new run is refused.
    check.current?.abort()
    setChosenKey(keyOf(cashier.employee))
    setFault('')
  }

  /** One at a time. What ends too late changes nothing. */
  async function run(start: (signal: AbortSignal) => Promise<unknown>, otherwise: string) {
    if (isBusy) return
    const own = new AbortController()
    const { signal } = own
    check.current = own
    setBusy(true)
    setFault('')
    try {
      // Entering the till lies in the same try, so its failure is shown like that of the start,
      // and the dialog can be used again.
      await start(signal)
      // The dialog stays until it is known what comes next.
      if (!signal.aborted) await enterAsCashier(till, isLocked)
    } catch (error) {
      // The error's own message comes first; the general text serves for an empty message or for
      // something thrown that is no Error.
      if (!signal.aborted) setFault((error instanceof Error && error.message) || otherwise)
    }
    // Also after an end: the till may ask anew in this very dialog.
    if (check.current === own) setBusy(false)
  }

  // Whether the register may be used on this device is asked before the PIN is checked, so a
  // refusal starts no session. A cashier without a register skips that question.
  async function signIn({ employee, register }: CashierChoice, typed: string, signal: AbortSignal) {
    const use = register && canUseRegisterOnThisDevice(register, { isOwnerOrAdmin: choice?.isOwnerOrAdmin })
    if (use?.ok === false) throw new Error(use.message)
    await verifyAndStartPosCashierSession(employee, typed, signal)
    // Comes after the check, because a rejected PIN throws above and must leave the lock in place.
    if (isLocked) clearPosCashierLock()
  }

  // A lock takes this right away: an owner or admin also has to type a PIN then.
  const maySkipPin = choice?.isOwnerOrAdmin === true && !isLocked
  // Starts the session without a PIN. Both callers first make sure that the cashier has a
  // register; without one the PIN pad is shown instead.
  const openFor = (cashier: CashierChoice) =>
    void run(async () => {
      const user = await authService.getUser()
      // A refused session comes back as a false value, not as an error. Without the throw, the
      // runner would go on to enter the till.
      if (!setPosCashierSession(cashier.employee, user)) throw new Error('Could not start session')
    }, 'Failed to start session')

  // An owner for whom nobody is chosen yet gets the cards even for a single cashier, since the
  // narrow view can only show one who is chosen.
  const isSeveral = cashiers.length > 1 || isForOwner
  return (
    <Dialog
      alert
      keepOpen
      // A locked till is not left by Escape or Back either.
      busy={isBusy || isLocked}
      size={isSeveral ? 'lg' : 'sm'}
      title={
        <span className="flex items-center gap-2">
          <Icon of={lock} />
          {isLocked ? 'POS Locked' : 'Cashier Login'}
        </span>
      }
      onClose={() => cancelSignIn(till)}
      footer={
        // Not before there is something else to focus: Enter would leave the till.
        choice &&
        !isLocked && (
          <>
            <Button variant="ghost" className="mr-auto" disabled={isBusy} onClick={() => cancelSignIn(till)}>
              ← Back to Dashboard
            </Button>
            {choice.isOwnerOrAdmin && (
              <Button
                variant={isForOwner ? 'primary' : 'quiet'}
                autoFocus={isForOwner}
                disabled={isBusy}
                onClick={() => run(async () => startUnderOwnName(), 'Failed to start session')}
              >
                Sell as myself
              </Button>
            )}
          </>
        )
      }
    >
      {!choice && <LoadingArea label="Loading…" />}
      {choice &&
        cashiers.length === 0 &&
        (isLocked ? <UnlockForm onUnlocked={() => enterAsCashier(till, false)} /> : <p>{choice.message}</p>)}
      {choice && cashiers.length > 0 && (
        <>
          <p>
            {isLocked
              ? 'Enter your PIN to resume'
              : maySkipPin
                ? 'Select a cashier to open POS'
                : 'Select cashier and enter PIN'}
          </p>
          <div className={isSeveral && chosen ? 'cashier-sign-in' : 'grid grid-cols-[minmax(0,1fr)] gap-5'}>
            {isSeveral ? (
              <CashierCards
                cashiers={cashiers}
                chosen={chosen}
                showsRegisters={maySkipPin}
                isBusy={isBusy}
                onChoose={choose}
                onPress={cashier => {
                  // Pressing the chosen card again must not go through choosing, which would stop
                  // a running check and wipe the fault.
                  if (cashier !== chosen) choose(cashier)
                  if (maySkipPin && cashier.register) openFor(cashier)
                }}
              />
            ) : (
              chosen && (
                <div className="flex items-center justify-center gap-3 text-ink">
                  <Portrait photo={chosen.photo} />
                  <strong className="truncate font-semibold text-lg">{chosen.name}</strong>
                  {chosen.isAdmin && <AdminMark />}
                </div>
              )
            )}
            {!chosen ? null : maySkipPin && chosen.register ? (
              <div className="grid content-center justify-items-center gap-4 text-center text-ink">
                <p>Register is open</p>
                <Button size="xl" busy={isBusy} autoFocus={!isSeveral} onClick={() => openFor(chosen)}>
                  {isBusy ? 'Opening…' : 'Open POS →'}
                </Button>
                <p role="alert" className="text-bad text-sm">
                  {fault}
                </p>
              </div>
            ) : (
              <PinPad
                key={keyOf(chosen.employee)}
                onEnter={pin => run(signal => signIn(chosen, pin, signal), WRONG_PIN)}
                isBusy={isBusy}
                fault={fault}
              />
            )}
          </div>
          {!choice.isOwnerOrAdmin && !isLocked && (
            <p className="text-muted text-sm">
              Is your name missing? If your register is open on another device, close it there first. If not,
              an owner or admin sets your PIN in Employees.
            </p>
          )}
        </>
      )}
    </Dialog>
  )
}

/**
 * Shown only when the failed check brings no message of its own.
 */
const WRONG_PIN = 'Incorrect PIN. Try again.'
/**
 * Its empty list ends the loading view and lets the message appear. On a locked till the unlock
 * form takes the place of the message.
 */
const UNREADABLE: SignInChoice = {
  ...{ isOwnerOrAdmin: false, isOfNoCashier: false, cashiers: [] },
  message: 'Failed to load cashiers',
}
