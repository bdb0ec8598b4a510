/*
 * Draws the three buttons that reload the page, update the app and sign out. Reload and update
 * first pass through leaveWork, which stands between the press and the action; signing out asks
 * its own question instead. One state holds which of the two is running, and each button reads it
 * for its own label and for being disabled.
 */
import { useState } from 'react'
import { Refusal } from '../../common/refusal'
import { isNativeWebUiUpdateSupported } from '../agent/update/nativeWebUi'
import { updateService } from '../agent/update/updateService'
import { signOutAndLeave } from '../auth/signOutAndLeave'
import { signOutNote } from '../auth/signOutNote'
import { logCaughtError } from '../foundation/errors/logCaughtError'
import { Button } from '../ui/controls/Button'
import { Icon } from '../ui/controls/Icon'
import { download, refresh, signOut } from '../ui/controls/icons'
import { confirmDialog } from '../ui/layers/confirmDialog'
import { leaveWork } from '../ui/layers/unsavedWork'

const FROM_FILES =
  'Update the app using downloaded files? Your offline records and pending changes will be kept.'
const FROM_SHELL =
  'Download the latest Tavro interface? Your offline records and pending changes will be kept.'

/**
 * The note is fetched before the dialog opens, since it is part of the question. The page is left
 * for the app's base address by the function handed to signOutAndLeave.
 */
async function logOut() {
  const question = { title: 'Are you sure you want to logout?', text: await signOutNote(), confirm: 'Logout' }
  if (!(await confirmDialog(question))) return
  await signOutAndLeave(() => location.assign(import.meta.env.BASE_URL))
}

/** What concerns the whole application, in sight beside every tab. */
export function ApplicationActions() {
  const [running, setRunning] = useState<'refresh' | 'update' | null>(null)
  // Decides both the button's name and which of the two questions is asked.
  const isByShell = isNativeWebUiUpdateSupported()
  const title = isByShell ? 'Update UI' : 'Update'

  // The state is not set back, because the reload ends this page and its state with it.
  function reload() {
    setRunning('refresh')
    // The button first shows that it was pressed.
    setTimeout(() => location.reload(), 100)
  }

  async function update() {
    if (!(await confirmDialog({ title, text: isByShell ? FROM_SHELL : FROM_FILES, confirm: 'Update' })))
      return
    // Set only after a "yes", so that a "no" leaves the button as it was.
    setRunning('update')
    try {
      // A falsy answer means that there was nothing to load. The dialog is not awaited, so the
      // button is free again while the message is still open.
      if (!(await updateService.reloadApp()))
        void confirmDialog({ title, text: 'The Tavro interface is up to date.', cancel: null })
    } catch (error) {
      // A Refusal is shown to the user like other errors, but not logged.
      if (!(error instanceof Refusal)) logCaughtError('Update failed', error, { level: 'error' })
      const reason = error instanceof Error ? error.message : String(error)
      void confirmDialog({ title, text: `Update could not finish: ${reason}`, cancel: null })
    } finally {
      setRunning(null)
    }
  }

  return (
    <>
      <Button
        variant="quiet"
        title="Refresh UI Only - Reload page without clearing data"
        disabled={running === 'refresh'}
        onClick={() => leaveWork(reload)}
      >
        <Icon of={refresh} size={16} className="max-sm:hidden" />
        {running === 'refresh' ? 'Refreshing...' : 'Refresh UI'}
      </Button>
      <Button
        variant="quiet"
        title="Update app and keep offline data"
        disabled={running === 'update'}
        onClick={() => leaveWork(update)}
      >
        <Icon of={download} size={16} className="max-sm:hidden" />
        {running === 'update' ? 'Updating…' : title}
      </Button>
      <Button variant="quiet" title="Logout" onClick={logOut}>
        <Icon of={signOut} size={16} className="max-sm:hidden" />
        Logout
      </Button>
    </>
  )
}
