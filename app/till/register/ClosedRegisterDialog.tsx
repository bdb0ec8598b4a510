/*
 * Turns the result of a close into one report, shows it and sends it to the printer once without
 * being asked. Screen, automatic print and the print button all use the same payload. The button
 * may print again as often as somebody likes, and a fault of the printer appears above the report.
 * Nothing is written here: the register is closed before this dialog gets it.
 */
import { useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { buildXReportPayload, type XReportPayload } from '../../../common/register/registerReport'
import {
  amountRow,
  countRows,
  differenceRow,
  drawerRows,
  FigureRows,
  FigureSection,
  ifAny,
  lossRow,
} from '../../backoffice/registers/FigureRows'
import { salesRows } from '../../backoffice/registers/salesRows'
import { useXReportPrint } from '../../backoffice/registers/useXReportPrint'
import type { ClosedRegister } from '../../data/registers/closeRegister'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Dialog } from '../../ui/layers/Dialog'

/** The X report of the register that was just closed, which prints by itself. It is also for whoever counted blind. */
export function ClosedRegisterDialog({ closed, onDone }: { closed: ClosedRegister; onDone: () => void }) {
  // Built again only when another closed register comes in, not on each render that the printer's
  // busy state causes.
  const report = useMemo(() => buildXReportPayload(closed.register, closed.summary), [closed])
  const printer = useXReportPrint()
  // A ref and not state: it must change at once and needs no render. It also survives the second
  // run of effects that React's Strict Mode makes in development, which would otherwise print
  // twice.
  const wasSent = useRef(false)
  // An effect event sees the current report and printer without being a dependency. That is why
  // the effect below can have an empty list and still not work with stale values.
  const printOnce = useEffectEvent(() => {
    if (wasSent.current) return
    // Set before the print starts, so a failed automatic print is not repeated by itself; the
    // button remains for that.
    wasSent.current = true
    // A till without a printer is not told so every night.
    void printer.print(report, undefined, { isPressed: false })
  })
  // Printing waits for the mount, because a render may be repeated or thrown away and must not
  // reach the printer.
  useEffect(() => printOnce(), [])

  return (
    <Dialog
      title="X-REPORT"
      size="lg"
      keepOpen
      onClose={onDone}
      footer={
        <>
          <Button variant="quiet" size="lg" busy={printer.isBusy} onClick={() => printer.print(report)}>
            {printer.isBusy ? 'Printing...' : 'Print Report'}
          </Button>
          <Button size="lg" autoFocus onClick={onDone}>
            Done
          </Button>
        </>
      }
    >
      <Message isFault comesIntoSight>
        {printer.fault}
      </Message>
      <XReport report={report} />
    </Dialog>
  )
}

/**
 * Lays the payload out in two columns, session and sales on one side, the drawer on the other. On
 * a narrow screen they stand below each other in that order.
 */
function XReport({ report }: { report: XReportPayload }) {
  // Worked out up front because its length decides whether the section is shown: without rows, the
  // heading would stand alone.
  const count = countRows(report.cashBreakdown)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls a long report from here
    <div tabIndex={0} className="grid gap-x-10 gap-y-5 sm:grid-cols-2">
      <p className="text-muted sm:col-span-2">End of Shift Summary</p>
      <div className="grid grid-cols-1 content-start gap-5">
        <FigureSection title="Session Details">
          <FigureRows
            rows={[
              { label: 'Opened', value: report.openedAt || 'N/A' },
              { label: 'Closed', value: report.closedAt },
            ]}
          />
        </FigureSection>
        <FigureSection title="Summary">
          <FigureRows
            rows={[
              ...salesRows(report),
              ifAny(lossRow, 'Cash outs', report.cashOut),
              ifAny(lossRow, 'Card outs', report.cardOut),
            ]}
          />
        </FigureSection>
      </div>
      <div className="grid grid-cols-1 content-start gap-5">
        <FigureSection title="Cash Reconciliation">
          <FigureRows
            rows={[
              amountRow('Opening Balance', report.openingBalance),
              ...drawerRows(report),
              amountRow('Expected Balance', report.expectedBalance),
              amountRow('Actual Counted Amount', report.actualBalance),
              differenceRow(report.difference),
              amountRow('Cash in Hand', report.cashInHandDisplay),
            ]}
          />
        </FigureSection>
        {count.length > 0 && (
          <FigureSection title="Cash Breakdown by Denomination">
            <FigureRows rows={count} />
          </FigureSection>
        )}
        {report.notes && (
          <FigureSection title="Notes">
            <p className="whitespace-pre-line [overflow-wrap:anywhere]">{report.notes}</p>
          </FigureSection>
        )}
      </div>
    </div>
  )
}
