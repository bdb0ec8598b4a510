/*
 * Holds the actions behind the drawer's tools and its logout: refresh the interface, clear one
 * kind of data or all of it, and sign out. The clearing actions share one course: ask, check
 * whether the device can spare the data, delete, report. Those that remove offline or sign-in data
 * then reload the page, since what it holds in memory no longer matches the storage. Failures are
 * caught and shown in a dialog.
 */
import { requestPrecacheFill } from '../../agent/registerServiceWorker'
import { isNativeWebUiUpdateSupported } from '../../agent/update/nativeWebUi'
import { updateService } from '../../agent/update/updateService'
import { authService } from '../../auth/authService'
import { signOutAndLeave } from '../../auth/signOutAndLeave'
import { signOutNote } from '../../auth/signOutNote'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { isSaleInProgress } from '../../foundation/saleInProgress'
import { clearOfflineDB, UnsentWorkError } from '../../storage/upkeep/clearing'
import { deleteSiteData } from '../../storage/upkeep/siteData'
import { replaceLocalData } from '../../sync/service/replaceLocalData'
import { confirmDialog } from '../../ui/layers/confirmDialog'

/**
 * A notice with nothing to decide. Awaiting it holds back what follows, such as a reload, until
 * the person has read it.
 */
const tell = (title: string, text?: string) => confirmDialog({ title, text, cancel: null })

/** Starts the newest version of the application; all data stay. */
export async function refreshInterface(): Promise<void> {
  // A shell that updates its own web interface skips the question and the manual check, and goes
  // straight to reloadApp.
  if (!isNativeWebUiUpdateSupported()) {
    const text = 'This will reload the app interface without erasing data.'
    if (!(await confirmDialog({ title: 'Refresh UI?', text, confirm: 'Refresh' }))) return
    await updateService.checkForUpdate('manual')
  }
  // A failure ends in a notice, with a fixed sentence where the error has no message.
  await updateService
    .reloadApp({ refreshIfCurrent: true })
    .catch(error => tell(errorMessage(error) || 'Could not update the app. Try again.'))
}

export async function clearCachedFiles(): Promise<void> {
  // Browsers keep such files for https and localhost only.
  if (!window.caches) return void tell('Nothing to clear.', 'This device keeps no cached files of the app.')
  // The application itself lies there.
  if (!navigator.onLine)
    return void tell(
      'Connect to the internet first.',
      'Without its cached files the app cannot start offline.',
    )
  const text = 'This will remove cached files but keep your data.'
  if (!(await confirmDialog({ title: 'Clear cache storage?', text, confirm: 'Clear' }))) return
  try {
    // All caches of this origin go, whatever their names.
    const names = await caches.keys()
    await Promise.all(names.map(name => caches.delete(name)))
    const agent = await navigator.serviceWorker?.getRegistration()
    // The files are requested again at once, because the app needs them to start offline. Without
    // a registered worker there is nobody to ask.
    if (agent) requestPrecacheFill(agent)
    await tell('✅ Cache cleared successfully!')
  } catch (error) {
    await tell(`❌ Error clearing cache: ${errorMessage(error)}`)
  }
}

/** Says why this device cannot do without its data at the moment. */
async function isDataNeeded(): Promise<boolean> {
  // One reason is told at a time, the network first. The answer true comes after the notice is
  // closed, so callers can simply stop.
  if (!navigator.onLine)
    await tell('Connect to the internet first.', 'Without its data this device cannot sell.')
  else if (await isSaleInProgress()) await tell('Finish the current sale before clearing offline data.')
  else return false
  return true
}

export async function clearOfflineData(): Promise<void> {
  const isWanted = await confirmDialog({
    title: '⚠️ Clear offline data?',
    text: 'This will delete all locally stored products, sales, and inventory. You will need to re-sync from the server. Continue?',
    confirm: 'Clear',
    danger: true,
  })
  // Checked after the confirmation, so that a sale begun or a network lost while the question
  // stood open still counts.
  if (!isWanted || (await isDataNeeded())) return
  try {
    // The deletion is handed over as a callback, so replaceLocalData decides when it runs. A
    // refusal because of unsent changes arrives in the catch below.
    await replaceLocalData(() => clearOfflineDB())
  } catch (error) {
    console.error('Error clearing offline data:', error)
    await tell(`❌ Error clearing offline data: ${errorMessage(error)}`)
    // No reload after a failure: the page carries on as it was.
    return
  }
  await tell('✅ Offline data cleared!', 'The app will re-sync data from the server.')
  location.reload()
}

export async function clearSignInData(): Promise<void> {
  const isWanted = await confirmDialog({
    title: 'Clear authentication data?',
    text: joined('You will be logged out.', await signOutNote()),
    confirm: 'Clear',
    danger: true,
  })
  if (!isWanted) return
  try {
    // Comes first: if it throws, the keys below and sessionStorage are left alone.
    await authService.logout()
    // Left behind by the first versions.
    for (const key of ['auth_token', 'user']) localStorage.removeItem(key)
    sessionStorage.clear()
  } catch (error) {
    console.error('Error clearing auth data:', error)
    await tell(`❌ Error clearing auth data: ${errorMessage(error)}`)
    return
  }
  await tell('✅ Authentication data cleared!', 'Redirecting to login...')
  location.reload()
}

export async function clearAllBrowserData(): Promise<void> {
  const isWanted = await confirmDialog({
    title: '⚠️⚠️⚠️ WARNING: This will delete ALL browser data including:',
    text: (
      <>
        <ul>
          <li>• All IndexedDB databases</li>
          <li>• All localStorage/sessionStorage</li>
          <li>• All cache storage</li>
          <li>• All service workers</li>
        </ul>
        <p>You will be logged out and need to re-sync all data. Continue?</p>
      </>
    ),
    confirm: 'Delete everything',
    danger: true,
  })
  if (!isWanted || (await isDataNeeded())) return
  try {
    await deleteSiteData()
    await tell('✅ All browser data cleared!', 'Reloading...')
  } catch (error) {
    console.error('Error clearing all browser data:', error)
    // Unsent work stops the deletion, so the page stays as it is. After any other error part of
    // the data may be gone, and the code runs on to the reload.
    if (error instanceof UnsentWorkError) return void tell(`❌ Error: ${error.message}`)
    await tell(`❌ Error: ${errorMessage(error)}`, 'Some data may still be cleared. Reloading...')
  }
  location.reload()
}

export async function signOut(): Promise<void> {
  // Without a note there is nothing to warn of, and the sign-out starts without a question.
  const note = await signOutNote()
  if (note) {
    const question = { title: 'Sign out now?', text: note, confirm: 'Sign out' }
    if (!(await confirmDialog(question))) return
  }
  await signOutAndLeave(() => location.reload())
}

/**
 * Skips what is missing: joined('You will be logged out.', undefined) gives the first sentence
 * alone, with no trailing space.
 */
const joined = (...sentences: (string | undefined)[]) => sentences.filter(Boolean).join(' ')
