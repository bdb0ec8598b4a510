/*
 * Holds the four sections of the Windows app's settings: website, startup and printing, versions,
 * and storage. Each reads its own state through `useAnswer` when it is mounted and sends its
 * changes through `panel.act`, which reports the outcome in the dialog's shared line. An ask that
 * yields false is skipped, so a section on a shell without the capability simply leaves that
 * control out. Work that would disturb the till waits for `refuseDuringWork` first, and a refusal
 * ends it there.
 */
import { useState } from 'react'
import { Refusal } from '../../../common/refusal'
import {
  applyNativeWebUiUpdate,
  checkNativeWebUiUpdate,
  isNativeWebUiUpdateSupported,
} from '../../agent/update/nativeWebUi'
import { refuseDuringWork } from '../../agent/update/refuseDuringWork'
import { authService } from '../../auth/authService'
import { isNativeSqliteStorage } from '../../foundation/indexedDb'
import { hasDesktopCapability, nativeDevice } from '../../foundation/shells/nativeDevice'
import { APP_SLOT } from '../../foundation/slot'
import { getStorageUsage } from '../../foundation/storageMonitor'
import { APP_VERSION } from '../../foundation/version'
import {
  isWindowsRemotePrintingEnabled,
  setWindowsRemotePrintingEnabled,
} from '../../printing/remote/remoteChoice'
import { resetOfflineDBForUpdate } from '../../storage/upkeep/clearing'
import { syncService } from '../../sync/service/syncService'
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Facts } from '../../ui/lists/Facts'
import { type Panel, Section, useAnswer } from './panel'

const UNAVAILABLE = 'Unavailable'
/**
 * 1024 × 1024 bytes.
 */
const MEGABYTE = 1_048_576

export function Website({ panel, website }: { panel: Panel; website?: string }) {
  // Where the app lacks the capability, `list` stays undefined and the selector is not drawn; the
  // host name above it still is.
  const [list, setList] = useAnswer(
    () => hasDesktopCapability('siteSelection') && nativeDevice.getAppSites(),
    () => panel.fail('Could not read website settings.'),
  )
  const [picked, pick] = useState<string>()
  // The user's pick comes first, then the saved site, then nothing while the list is still being
  // read.
  const id = picked ?? list?.selected ?? ''

  async function save() {
    if (!list || !hasDesktopCapability('siteSelection'))
      throw new Refusal('Update the Windows app to choose a website.')
    await refuseDuringWork('changing websites')
    // What the device says it stored goes into the list, not the id that was sent. Once the two
    // agree, the save button is disabled again. The running page stays where it is, as the choice
    // counts from the next launch.
    const { selected } = await nativeDevice.setAppSite({ id })
    setList({ ...list, selected })
    return 'Website saved. Close and reopen Tavro to use it. Each website keeps its own login and offline data.'
  }

  return (
    <Section title="Website">
      <p className="[overflow-wrap:anywhere]">{website || location.hostname}</p>
      {list && (
        <>
          <Select
            label="Website for next launch"
            help="Each website keeps its own login and offline records. Changes apply after closing and reopening Tavro."
            options={list.sites.map(site => ({ value: site.id, label: site.address }))}
            value={id}
            onChange={pick}
            disabled={panel.isBusy}
          />
          <Button
            disabled={panel.isBusy || id === list.selected}
            onClick={() => panel.act(save, 'Could not save website.')}
          >
            Save website
          </Button>
        </>
      )}
    </Section>
  )
}

export function Startup({ panel }: { panel: Panel }) {
  const isOffered = hasDesktopCapability('windowsStartup')
  // Until the answer is there, and also after a failed read, `startup` is empty, and the switch is
  // shown off and disabled.
  const [startup, setStartup] = useAnswer(
    () => isOffered && nativeDevice.getWindowsStartup(),
    () => panel.fail('Could not read Windows startup settings.'),
  )
  // The function is passed, not called: React runs it once, for the first render.
  const [isReceiving, setReceiving] = useState(isWindowsRemotePrintingEnabled)

  // The switch moves only when the device has answered, and to the state it answered with. After a
  // failure it stays where it was.
  const changeStartup = (enabled: boolean) =>
    panel.act(
      () => nativeDevice.setWindowsStartup({ enabled }).then(setStartup),
      'Could not change Windows startup.',
    )
  const changeReceiving = (isOn: boolean) =>
    panel.act(() => {
      // Saved before the switch moves, so an error thrown here leaves the switch as it was and
      // shows the message.
      setWindowsRemotePrintingEnabled(isOn)
      setReceiving(isOn)
    }, 'Could not save Remote Printing.')

  return (
    <Section title="Startup & printing">
      {isOffered && (
        <ToggleRow
          as="switch"
          label="Start Tavro when I sign in to Windows"
          checked={!!startup?.enabled}
          disabled={panel.isBusy || !startup}
          onChange={changeStartup}
        />
      )}
      <ToggleRow
        as="switch"
        label="Receive remote print jobs"
        checked={isReceiving}
        onChange={changeReceiving}
      />
    </Section>
  )
}

export function Versions({ panel, version }: { panel: Panel; version?: string }) {
  const hasUpdates = isNativeWebUiUpdateSupported()
  // Undefined means still asking and null means the check failed, which the facts below show as
  // 'Checking…' and 'Unavailable'. Without update support the line is left out.
  const [latest] = useAnswer(() => hasUpdates && checkNativeWebUiUpdate(APP_VERSION))

  async function update() {
    panel.say('Checking for a UI update…')
    // An empty `updated` stands for nothing to install.
    return (await applyNativeWebUiUpdate()).updated || 'The Windows UI is up to date.'
  }
  // The page reloads only after the guard has resolved; if it rejects, the message goes to the
  // panel.
  const reload = () => refuseDuringWork('reloading').then(() => location.reload())

  return (
    <Section title="Versions & updates">
      <Facts
        facts={[
          ['Windows app', version || UNAVAILABLE],
          ['Installed UI', APP_VERSION],
          hasUpdates && ['Latest UI', latest === undefined ? 'Checking…' : latest?.version || UNAVAILABLE],
        ]}
      />
      <Button
        variant="quiet"
        disabled={panel.isBusy}
        onClick={() => panel.act(hasUpdates ? update : reload, 'Could not update the Windows UI.')}
      >
        {hasUpdates ? 'Update UI' : 'Reload UI'}
      </Button>
    </Section>
  )
}

export function Storage({ panel }: { panel: Panel }) {
  const [storage, setStorage] = useAnswer(getStorageUsage)
  // Null shows the button, 'asking' the question in its place, and 'clearing' the same question
  // with a changed label.
  const [step, setStep] = useState<'asking' | 'clearing' | null>(null)
  const engine = isNativeSqliteStorage() ? 'SQLite' : globalThis.indexedDB ? 'IndexedDB' : UNAVAILABLE
  // Before the usage is known this is NaN, which is shown as 'Unavailable'. A usage of 5,242,880
  // bytes gives 5.0 MB.
  const megabytes = Number(storage?.usage) / MEGABYTE

  // The order matters. Both refusals come before anything is deleted, and the usage is read again
  // only after the clearing.
  async function clear() {
    await refuseDuringWork('clearing offline data')
    if (!navigator.onLine)
      throw new Refusal('Connect to the internet first. Without its data this device cannot sell.')
    setStep('clearing')
    // Each key clears only once.
    await resetOfflineDBForUpdate(`manual-${crypto.randomUUID()}`).finally(() => setStep('asking'))
    // Reached only when the clearing succeeded. After a failure `finally` has gone back to
    // 'asking', so the question stays open for another try.
    setStep(null)
    // A running sync would go on from where it was, and never bring the cleared records back.
    if (authService.user) syncService.forceResync(authService.user).catch(console.error)
    // The resync is not awaited: its failure goes to the console, and the message below speaks of
    // the clearing alone. The new usage may already include records that have come back.
    setStorage(await getStorageUsage())
    return 'Offline data cleared.'
  }

  return (
    <Section title="Storage & data">
      <Facts
        facts={[
          ['Offline database', engine],
          ['Site storage used', Number.isFinite(megabytes) ? `${megabytes.toFixed(1)} MB` : UNAVAILABLE],
        ]}
      />
      {!step && (
        <Button
          variant="quiet"
          disabled={panel.isBusy}
          onClick={() => {
            // Removes the outcome of an earlier action, which could be taken for an answer to this
            // question.
            panel.say('')
            setStep('asking')
          }}
        >
          Clear offline data
        </Button>
      )}
      {step && (
        <div className="grid gap-3 rounded-control bg-raised p-3">
          <p className="text-sm">
            Clear synced offline records for this {APP_SLOT === 'test' && 'test '}app? Pending changes and
            unsynced bills must finish syncing first.
          </p>
          <div className="flex justify-end gap-2">
            <Button variant="ghost" autoFocus disabled={panel.isBusy} onClick={() => setStep(null)}>
              Cancel
            </Button>
            <Button
              variant="danger"
              disabled={panel.isBusy}
              onClick={() => panel.act(clear, 'Could not clear offline data.')}
            >
              {step === 'clearing' ? 'Clearing…' : 'Confirm clear'}
            </Button>
          </div>
        </div>
      )}
    </Section>
  )
}
