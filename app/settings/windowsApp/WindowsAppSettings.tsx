/*
 * Shows the dialog for the Windows app and lends its sections one shared `panel`. Their actions go
 * through one `useTask`, so a single busy flag and a single line at the foot serve them all.
 */
import { useState } from 'react'
import { nativeDevice } from '../../foundation/shells/nativeDevice'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { type Panel, useAnswer } from './panel'
import { Startup, Storage, Versions, Website } from './sections'

/** What belongs to the Windows app and this computer, not to the business. */
export function WindowsAppSettings({ onClose }: { onClose: () => void }) {
  const { isBusy, fault, setFault, run } = useTask()
  const [status, say] = useState('')
  const [info] = useAnswer(() => nativeDevice.getInfo())
  const panel: Panel = {
    isBusy,
    fail: setFault,
    // A fault hides the status in `line`, so it must go first or the new words would not be seen.
    say(text) {
      setFault('')
      say(text)
    },
    act: (work, fallback) =>
      run(async () => {
        // Wipes the words of the previous action. When the work ends, a returned string takes the
        // line; any other result empties it, including what the work itself said on the way, such
        // as 'Checking for a UI update…'.
        say('')
        const said = await work()
        say(typeof said === 'string' ? said : '')
      }, fallback),
  }
  const line = fault || status
  return (
    <Dialog
      title="App Settings"
      closeName="Close App Settings"
      focusesClose
      busy={isBusy}
      onClose={onClose}
      // At the foot, so that it is seen wherever the sections are scrolled to.
      footer={
        line && (
          <div className="w-full">
            <Message isFault={!!fault}>{line}</Message>
          </div>
        )
      }
    >
      <Website panel={panel} website={info?.website} />
      <Startup panel={panel} />
      <Versions panel={panel} version={info?.version} />
      <Storage panel={panel} />
    </Dialog>
  )
}
