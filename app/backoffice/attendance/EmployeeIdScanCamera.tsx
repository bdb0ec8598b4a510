/*
 * Keeps a camera open in a dialog and turns each employee card it reads into a clock-in or
 * clock-out, without closing between cards. The dialog first waits for the list of cameras and
 * mounts the reader only when there is at least one. The reader then passes each code through a
 * format check to the clock, and the outcome stays in view until another scan replaces it. Faults
 * of the camera and of the clocking share one message line.
 */
import { useState } from 'react'
import { isEmployeeQrCode } from '../../../common/staff/cardCodes'
import { type ClockResult, clockByEmployeeQr } from '../../data/timecards/toggleClock'
import type { Camera } from '../../foundation/camera'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { refresh, scan } from '../../ui/controls/icons'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { Dialog } from '../../ui/layers/Dialog'
import { CameraPicture } from '../../ui/pictures/CameraPicture'
import { scanBeepAndVibrate, useCodeReader } from '../../ui/pictures/scanner/useScanner'
import { ClockOutcome } from './clock/ClockOutcome'
import { createCardTracker } from './clock/cardReads'
import { useCameraList, useIdCamera } from './clock/useIdCamera'

/** Clocks in and out whoever holds his ID card before the camera, one after the other. */
export function EmployeeIdScanCamera({ onClose }: { onClose: () => void }) {
  // Three cases follow from this value: no list yet shows the loading area, an empty list shows
  // the fault, and a list with entries starts the reader. The reader can therefore count on having
  // a camera.
  const cameras = useCameraList()
  return (
    <Dialog title="Scan ID" onClose={onClose} footer={<Button onClick={onClose}>Done</Button>}>
      <p className="-mt-2 text-muted text-sm">Attendance · Keep open to scan more cards</p>
      {!cameras && <LoadingArea label="Starting camera…" />}
      {cameras?.length === 0 && (
        <Message isFault>No camera found. Allow camera permission and try again.</Message>
      )}
      {cameras && cameras.length > 0 && <CardReader cameras={cameras} />}
    </Dialog>
  )
}

function CardReader({ cameras }: { cameras: readonly Camera[] }) {
  const { camera, side, turn } = useIdCamera(cameras)
  const [result, setResult] = useState<ClockResult | null>(null)
  const task = useTask()

  // The format is checked first, so a foreign QR code gives a fault without a beep and never
  // reaches the clock. The beep confirms that the card was read, not that the clocking succeeded;
  // that is known only when the task ends.
  function take(code: string) {
    if (!isEmployeeQrCode(code)) return task.setFault('Not a valid employee ID QR')
    scanBeepAndVibrate()
    // When the clock answers with null or undefined, the earlier result is kept, so the panel does
    // not fall back to "Waiting for ID card".
    void task.run(
      async () => setResult((await clockByEmployeeQr(code)) ?? result),
      'Could not clock in/out from this scan',
    )
  }
  const reader = useCodeReader(camera, take, { createTracker: createCardTracker })
  // A reader error ends the starting state even without a stream. Otherwise the switch button
  // would stay disabled and the user could not try the other camera.
  const isStarting = !reader.error && (reader.isStarting || !camera.stream)

  // The status area announces its changes to screen readers. A running task hides the previous
  // result, so the last person's outcome is not taken for the present one. A camera error is shown
  // before a clocking fault.
  return (
    <section className="grid gap-3" aria-label="Scan employee ID">
      <div className="relative mx-auto aspect-square w-[min(100%,38dvh)]">
        <CameraPicture camera={camera} isStarting={isStarting} className="size-full rounded-card" />
        {camera.stream && !isStarting && (
          <i className="absolute inset-[16%] rounded-card border-2 border-accent" />
        )}
      </div>
      <Button
        variant="quiet"
        className="justify-self-center"
        title="Switch front / rear camera"
        disabled={isStarting || task.isBusy}
        onClick={turn}
      >
        <Icon of={refresh} />
        {side} camera
      </Button>
      <div role="status" className="grid min-h-27 items-center rounded-card border border-line px-4 py-2">
        {task.isBusy ? (
          <p className="text-center">Updating attendance…</p>
        ) : result ? (
          <ClockOutcome result={result}>Ready for next scan</ClockOutcome>
        ) : (
          <p className="grid justify-items-center text-muted text-sm">
            <Icon of={scan} size={24} />
            <b className="font-semibold text-base text-ink">Waiting for ID card</b>
            Align the QR inside the frame
          </p>
        )}
      </div>
      <Message isFault>{reader.error ?? task.fault}</Message>
    </section>
  )
}
