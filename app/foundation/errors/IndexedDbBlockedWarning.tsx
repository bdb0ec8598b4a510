/*
 * Watches the setting that marks the local database as blocked and shows a warning for as long as
 * it is set and nobody has dismissed it. The repair comes in as a prop, and without one the button
 * just explains the manual steps. With one, `fix` runs it through `repairAskingFirst`, which puts
 * a question before the loss of unsent work, and then removes the mark and reloads the page.
 * Failures of either attempt end in the one catch of `fix`.
 */
import { useEffect, useState } from 'react'
import { Refusal } from '../../../common/refusal'
import { Button } from '../../ui/controls/Button'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { DATABASE_BLOCKED_KEY } from '../indexedDb'
import { readSetting } from '../settingsStore'
import { IDB_NAMES } from '../slot'

interface Props {
  /** Deletes the local database and makes a new one. The database stands on a higher floor: `deleteAndRecreateDB`. */
  repair?: (options?: { acceptLoss: boolean }) => Promise<unknown>
}

/** Says that nothing can be stored on this device, and how to mend it. */
export function IndexedDbBlockedWarning({ repair }: Props) {
  const [isShown, setShown] = useState(false)
  const [isDismissed, setDismissed] = useState(false)
  const [isRepairing, setRepairing] = useState(false)

  useEffect(() => {
    // Once the database answers again, nobody may be led to delete it.
    const check = () => setShown(readSetting(DATABASE_BLOCKED_KEY) === 'true')
    // The interval first fires after two seconds, so the mark is also read at once.
    check()
    const timer = setInterval(check, 2_000)
    // Browsers send the storage event to the other windows, not to the one that wrote. A change
    // made in this window is therefore noticed by the interval.
    window.addEventListener('storage', check)
    return () => {
      clearInterval(timer)
      window.removeEventListener('storage', check)
    }
  }, [])

  // It comes back with the next start, for whoever works here then.
  if (!isShown || isDismissed) return null
  const dismiss = () => setDismissed(true)

  async function fix() {
    if (!repair) {
      window.alert(`To fix IndexedDB blocking:\n\n${MANUAL_STEPS}`)
      return
    }
    setRepairing(true)
    try {
      // False means that the user keeps the unsent work: the mark stays, the page is not reloaded,
      // and the finally block still frees the button.
      if (!(await repairAskingFirst(repair))) return
      // The mark must go before the reload, since the first check after the start would otherwise
      // show the warning again.
      localStorage.removeItem(DATABASE_BLOCKED_KEY)
      window.alert('Database deleted. Please refresh the page (Ctrl+Shift+R)')
      location.reload()
    } catch (error) {
      console.error('Failed to delete database:', error)
      // A `Refusal` carries words meant for the user, such as a request to close other windows;
      // other errors get a general text, and their details go to the console.
      window.alert(
        error instanceof Refusal
          ? error.message
          : 'Failed to delete database. Please clear browser storage manually.',
      )
    } finally {
      setRepairing(false)
    }
  }

  return (
    <section
      role="alert"
      className="fixed inset-x-4 top-4 z-200 mx-auto grid max-h-[calc(100dvh-32px)] max-w-130 gap-3 overflow-auto rounded-card border border-warn bg-surface p-4 text-ink shadow-xl"
    >
      <div className="flex items-center gap-2">
        <h2 className="flex-1 font-semibold text-md">⚠️ IndexedDB Blocked</h2>
        <IconButton name="Dismiss" icon={close} size="sm" onClick={dismiss} />
      </div>
      <p>
        The storage of this browser is blocked or damaged. <strong>This device cannot sell</strong> until it
        is repaired.
      </p>
      <p>
        First close all other windows of this application and reload this one. Often that is enough, and
        nothing is lost.
      </p>
      <h3 className="font-semibold">To Fix (Choose One):</h3>
      <ol className="grid list-decimal gap-2 pl-5 text-muted text-sm">
        <li>
          <strong>Quick Fix:</strong> Run <code>deleteAndRecreateDB()</code> in the browser's console and
          refresh.
        </li>
        <li>
          <strong>Recommended:</strong> Open developer tools (F12) → Application → "Clear site data" → Refresh
          (Ctrl+Shift+R)
        </li>
        <li>
          <strong>Manual:</strong> Application → Storage → IndexedDB → delete "{IDB_NAMES.offline}", then
          refresh.
        </li>
      </ol>
      <p className="text-sm text-warn">Each of these also deletes bills that this device has not sent yet.</p>
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="ghost" onClick={dismiss}>
          Dismiss
        </Button>
        <Button variant="quiet" busy={isRepairing} onClick={fix}>
          Try Auto-Fix
        </Button>
      </div>
    </section>
  )
}

/** Unsent work is deleted only by somebody who has read what it is. False when they keep it. */
async function repairAskingFirst(repair: NonNullable<Props['repair']>): Promise<boolean> {
  try {
    // The first attempt runs without `acceptLoss`, so a repair that finds unsent work can stop
    // with an `UnsentWorkError`, whose message becomes the text of the question.
    await repair()
    return true
  } catch (error) {
    // The error is known by its name, so renaming it where it is thrown would skip the question
    // and end in the general failure text. Anything else goes on to `fix`.
    if (!(error instanceof Error) || error.name !== 'UnsentWorkError') throw error
    const text = error.message
    if (!(await confirmDialog({ title: 'Delete unsent work?', text, confirm: 'Delete', danger: true })))
      return false
    // This call stands inside the catch block, so an error from it is not asked about again but
    // goes straight to `fix`.
    await repair({ acceptLoss: true })
    return true
  }
}

/**
 * Shown through `window.alert`, which takes plain text, so the line breaks in the string are the
 * layout.
 */
const MANUAL_STEPS = `1. Open developer tools (F12)
2. Open the Application tab
3. Press "Clear site data"
4. Refresh (Ctrl+Shift+R)

Or run deleteAndRecreateDB() in the browser's console and refresh.`
