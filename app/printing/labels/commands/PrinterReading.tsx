/*
 * Shows the outcome of a settings read: the failure message alone, or the fields and raw text,
 * with a warning when the reply was partial.
 */
import { Message } from '../../../ui/form/Message'
import { Facts } from '../../../ui/lists/Facts'
import type { PrinterSettingsReadResult } from './readPrinterSettings'

/** It stands at the foot of a long panel, where nobody would see it arrive. */
const bringIntoView = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' })

/** What a printer said of itself. */
export function PrinterReading({ result }: { result: PrinterSettingsReadResult }) {
  if (!result.success) return <Message isFault>{result.message}</Message>
  // bringIntoView is defined outside the component, so React sees the same ref on each render and
  // calls it with the element only on mount. The panel clears its reading before each new one,
  // which mounts this section again and scrolls to it again.
  return (
    <section
      ref={bringIntoView}
      aria-label="Printer settings"
      className="grid grid-cols-1 gap-3 border-t border-line pt-3.5"
    >
      {result.partial && (
        <p className="rounded-control bg-warn-soft px-3 py-2.5 text-sm">
          Only part of the printer response was received. Reconnect the USB printer and read again for
          complete settings.
        </p>
      )}
      <div className="grid grid-cols-1 gap-1.5">
        {result.fields.map(({ label, value }, index) => (
          <Facts key={index} facts={[[label, value]]} />
        ))}
      </div>
      <pre className="rounded-control bg-raised p-3 text-xs whitespace-pre-wrap [overflow-wrap:anywhere] empty:hidden">
        {result.raw}
      </pre>
    </section>
  )
}
