/*
 * Warns that a register has been open for more than a day, and offers to go on, to close it at
 * once or to silence the warning. Going on just takes the layer away; silencing it notes the
 * register first. Closing books the expected balance, then takes the layer away and passes control
 * to the flow that follows a closed register. The data of the layer decides whether the server's
 * opening time is shown as well.
 */
import { formatRupeesCompact } from '../../../common/money'
import { formatRegisterTime } from '../../../common/register/registerReport'
import { closeRegisterAtExpectedBalance } from '../../data/registers/closeRegister'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { Facts } from '../../ui/lists/Facts'
import { showTillToast } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { dismissRegisterDateMismatchForSession } from './followRegisterAge'
import { handleAfterRegisterClosed } from './registerFlows'

/**
 * Open hours are rounded down: 26.5 hours are 95,400,000 ms, and divided by this they are shown as
 * 26.
 */
const HOUR_MS = 3_600_000
const NOTE = 'Closed from date mismatch — expected balance applied'

/** Only one of its three choices ends it. */
export function RegisterDateMismatchModal({ till, data }: { till: Till; data: LayerData['registerAge'] }) {
  const { isBusy, fault, run } = useTask()
  // Chooses the text and adds the row with the server's time. In the other case false stands in
  // the list of facts instead of that row.
  const differs = data.reason === 'local_vs_server'
  const leave = () => closeLayer(till, 'registerAge')

  async function close() {
    // If this throws, nothing below runs: the warning stays open, and the register can be closed
    // with another press.
    const { summary } = await closeRegisterAtExpectedBalance(data.register, NOTE)
    // The warning goes before the next step is awaited, since that step may bring up a dialog of
    // its own, such as the one for opening a register.
    leave()
    await handleAfterRegisterClosed(till)
    showTillToast(`Register closed at expected balance (${formatRupeesCompact(summary.expectedBalance)}).`)
  }

  function dismiss() {
    dismissRegisterDateMismatchForSession(data.register)
    leave()
  }

  return (
    <Dialog
      title="Cash register open over 24 hours"
      alert
      keepOpen
      onClose={() => {}}
      footer={
        <>
          {/* It comes first, so that the Enter of a scanner closes no register. */}
          <Button variant="quiet" size="lg" className="flex-1!" disabled={isBusy} onClick={leave}>
            Continue
          </Button>
          <Button
            size="lg"
            className="flex-1!"
            busy={isBusy}
            onClick={() => run(close, 'Failed to close register. Please try again.')}
          >
            {isBusy ? 'Closing…' : 'Close register'}
          </Button>
          <Button variant="ghost" size="lg" className="basis-full!" disabled={isBusy} onClick={dismiss}>
            Don't show again
          </Button>
        </>
      }
    >
      <Message isFault>{fault}</Message>
      <p>
        {differs
          ? 'This register has been open more than 24 hours, and the open date on this device does not match the server session.'
          : 'This register has been open for more than 24 hours and may need to be closed properly.'}
      </p>
      <Facts
        facts={[
          ['Opened at', formatRegisterTime(data.localOpenedAt)],
          ['Open for', `${Math.floor(data.openAgeMs / HOUR_MS)} hours`],
          differs && ['On server', formatRegisterTime(data.serverOpenedAt)],
        ]}
      />
      <p className="text-muted text-sm">
        Choose <b>Continue</b> to keep using the current register, or <b>Close register</b> to close
        immediately at the expected balance (no short or excess). Use <b>Don't show again</b> to hide this
        warning until this register is closed.
      </p>
    </Dialog>
  )
}
