/*
 * Lets whoever stands at the till pick one of the open drawers, open a new register or cancel. The
 * drawers are read once for each till, and one of them may be marked beforehand, so that Enter is
 * enough. Marking a radio only changes the choice; the submit key and a tap on the text of a row
 * both go through the same function, which hands the register to the flow that takes it over. Null
 * drawers mean that the reading still runs, an empty list that it found none or failed, and the
 * fault tells these two apart.
 */
import './access.css'
import { useEffect, useId, useState } from 'react'
import { formatRupeesCompact } from '../../../common/money'
import { openingOf } from '../../../common/register/registerCash'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { getSelectedCashRegisterNumber } from '../../data/selectedCashier'
import { wasOpenedOnThisDevice } from '../../foundation/device'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { plus } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'
import type { Till } from '../screen/tillStore'
import { sellsUnderOwnName } from './cashierSession'
import { type Drawer, readDrawers } from './drawers'
import { isOwnDrawer } from './gateFacts'
import { cancelDrawerChoice, openNewRegister, takeDrawer } from './registerFlows'

/** Which of the open drawers this till sells into, or a new one. */
export function DrawerSelectionModal({ till }: { till: Till }) {
  const onCancel = () => void cancelDrawerChoice(till)
  const form = useId()
  const [drawers, setDrawers] = useState<Drawer[] | null>(null)
  // Empty while no drawer is marked. The submit key is then disabled, and the focus goes to the
  // key for a new register.
  const [chosen, setChosen] = useState('')
  const [fault, setFault] = useState('')
  const [isBusy, setBusy] = useState(false)
  const hasDrawers = (drawers?.length ?? 0) > 0
  /** They could not be read. Whoever is told that there are none opens a second register. */
  const isUnknown = !hasDrawers && fault !== ''

  useEffect(() => {
    // Belongs to this run of the effect. An answer that comes after the dialog has gone, or for a
    // former till, must not overwrite the state.
    let isShown = true
    readDrawers().then(
      read => {
        if (!isShown) return
        setDrawers(read)
        const remembered = getSelectedCashRegisterNumber()
        // Nobody who sells under his own name, or before the cashiers are known, gets into their drawers with Enter.
        const isCashiers = sellsUnderOwnName() || read[0]?.isOfStranger
        // The owner may have recalled it for her on his phone.
        const isOwn = ({ register }: Drawer) =>
          isOwnDrawer(till, register) && (wasOpenedOnThisDevice(register) || Boolean(register.recalled_at))
        // The remembered number wins if it is still in the list. With REG-1 and REG-2 read and
        // REG-2 remembered, REG-2 is marked; with REG-9 remembered, the search goes on. It then
        // ends at the first own drawer that was opened here or recalled, or, where no cashiers
        // have to be kept apart, simply at the first of the list. When nothing fits, nothing is
        // marked.
        const first =
          read.find(({ number }) => number === remembered) ?? (isCashiers ? read.find(isOwn) : read[0])
        setChosen(first?.number ?? '')
      },
      error => {
        logCaughtError('Error loading open registers', error, { level: 'error' })
        if (!isShown) return
        // An empty list instead of null ends the loading display and brings up the form. Together
        // with the fault it makes isUnknown true, so neither the title nor the text claims that
        // there is no open register.
        setDrawers([])
        setFault('Failed to load drawers')
      },
    )
    return () => {
      isShown = false
    }
  }, [till])

  async function use(number: string) {
    const drawer = drawers?.find(one => one.number === number)
    if (isBusy) return
    // Reached when nothing is marked, or when the number is not in the list that was read.
    if (!drawer) return setFault('Please select a drawer')
    setBusy(true)
    // A tap on the text of a row comes here without having marked it, so the radio has to follow.
    setChosen(number)
    try {
      await takeDrawer(till, drawer.register)
    } catch (error) {
      logCaughtError('Error checking cash register after drawer selection', error, { level: 'error' })
      setFault('Error checking register. Please try again.')
    }
    // Runs after success and failure alike. Without it a failed attempt would leave each key
    // disabled, and nobody could try again or cancel.
    setBusy(false)
  }

  return (
    <Dialog
      keepOpen
      busy={isBusy}
      title={!drawers || hasDrawers || isUnknown ? 'Use register or create new' : 'No open register'}
      onClose={onCancel}
      footer={
        drawers && (
          <>
            <Button variant="quiet" size="lg" disabled={isBusy} onClick={onCancel}>
              Cancel
            </Button>
            {hasDrawers && (
              <Button type="submit" form={form} size="lg" busy={isBusy} disabled={!chosen}>
                Use selected drawer
              </Button>
            )}
          </>
        )
      }
    >
      {!drawers && <LoadingArea label="Loading drawers…" />}
      {drawers && (
        <form
          id={form}
          className="grid gap-2"
          onSubmit={event => {
            // Otherwise the browser would send the form itself and load the page anew.
            event.preventDefault()
            void use(chosen)
          }}
        >
          {!isUnknown && (
            <p className="pb-1 text-muted">
              {hasDrawers
                ? 'Select an existing drawer to use, or create a new one. This choice is remembered until you close the app.'
                : 'No open registers. Create a new one to continue.'}
            </p>
          )}
          <Message isFault>{fault}</Message>
          {drawers.map(drawer => (
            <div key={drawer.number} className="drawer-row" data-chosen={drawer.number === chosen}>
              <input
                type="radio"
                className="ui-radio"
                name={`${form}-drawer`}
                aria-label={`${drawer.employee ?? drawer.cashier}, ${drawer.number}`}
                checked={drawer.number === chosen}
                autoFocus={drawer.number === chosen}
                disabled={isBusy}
                onChange={() => setChosen(drawer.number)}
              />
              <button type="button" tabIndex={-1} disabled={isBusy} onClick={() => use(drawer.number)}>
                <DrawerText {...drawer} />
              </button>
            </div>
          ))}
          <button
            type="button"
            className="drawer-row"
            // biome-ignore lint/a11y/noAutofocus: the dialog asks for one choice, and this is the likely one
            autoFocus={!chosen}
            disabled={isBusy}
            onClick={() => openNewRegister(till)}
          >
            <Icon of={plus} size={20} />
            <span>
              <strong>Create new register</strong>
              <small>Open a new cash drawer for this session</small>
            </span>
          </button>
        </form>
      )}
    </Dialog>
  )
}

function DrawerText({ register, number, cashier, employee }: Drawer) {
  const { opened_at } = register
  return (
    <>
      <strong>{cashier}</strong>
      {employee && <span>Employee: {employee}</span>}
      <small>
        Opened: {opened_at ? formatApiDateTime(opened_at, { hour12: true }) : 'N/A'} ·{' '}
        <span className="whitespace-nowrap">Balance: {formatRupeesCompact(openingOf(register))}</span>
      </small>
      <small className="truncate">{number}</small>
    </>
  )
}
