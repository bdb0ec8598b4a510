/*
 * Lets the user choose the look of a gift envelope sheet, then preview, print or download it. A
 * choice is written to the store of the current business, which feeds the settings back into the
 * render. From these and the voucher design's logo one print job is built, and the preview, the
 * printer and the PDF all take that same job, so they agree with each other. Both outputs run
 * through one task, whose busy state disables both buttons.
 */
import { useMemo } from 'react'
import { saveFile } from '../../../documents/files'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { ChipGroup } from '../../../ui/controls/Chip'
import { Swatch } from '../../../ui/controls/ColorPicker'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { useTask } from '../../../ui/form/useTask'
import { perBusiness } from './design/designStore'
import { useVoucherDesign } from './design/useVoucherDesign'
import {
  buildEnvelopeSheet,
  CENTRE_MM,
  cleanEnvelopeSettings,
  ENVELOPE_COLORS,
  ENVELOPE_SIZES,
} from './envelope/envelope'
import { PrintPagePreview } from './sheets/PrintPagePreview'
import { fileStamp, openPrintWindow, renderSheetPdf } from './sheets/paper'

/**
 * Calling this with a business gives its store: `use` reads the settings as a hook and `write`
 * saves them.
 */
const envelopeSettings = perBusiness('gv_envelope', cleanEnvelopeSettings)

const showFault = (message: string) => showToast(message, { type: 'error' })

/** A sheet with ribbons and a bow, to wrap a voucher in. */
export function GiftEnvelopePage() {
  const { business, options } = useVoucherDesign()
  const settings = envelopeSettings(business).use()
  // `write` is given complete settings, so the change is laid over the current ones. Passing the
  // bare change would leave out the other choices.
  const change = (changes: Partial<typeof settings>) =>
    envelopeSettings(business).write({ ...settings, ...changes })
  // Rebuilt when the settings or the logo change, not when the busy state does. The preview thus
  // keeps the same job while a print or download is running.
  const job = useMemo(() => buildEnvelopeSheet(settings, options.logo), [settings, options.logo])
  const { isBusy, run } = useTask()

  async function print() {
    // Opened before anything is awaited, because browsers tend to block a window that does not
    // follow directly from a click. The message fills the wait until the sheet is ready.
    const popup = openPrintWindow('Preparing envelope…')
    // No window means that it was blocked. The task is not started then, so the page does not turn
    // busy.
    if (!popup) return showFault('Allow pop-ups to print the envelope')
    // `run` resolves to something truthy when the work succeeded. Otherwise the window opened
    // above would stay behind with its waiting message, so it is closed before the fault is shown.
    if (await run(() => popup.print(job))) return
    popup.close()
    showFault('Could not prepare the envelope')
  }

  async function download() {
    // Fixed before rendering starts, so that the saved file and the toast carry the same name even
    // if the stamp would differ by the end.
    const fileName = `gift-envelope_${fileStamp()}.pdf`
    // Rendering and saving are one task: a failure in either leads to the same message, and
    // success is announced after both.
    if (await run(async () => saveFile(await renderSheetPdf(job), fileName)))
      showToast(`Envelope downloaded · ${fileName}`, { type: 'success' })
    else showFault('Could not create the PDF')
  }

  return (
    <div className="grid grid-cols-1 items-start gap-space wide:grid-cols-[400px_minmax(0,1fr)]">
      <Card title="Gift envelope">
        <div className="grid gap-4">
          <p className="text-sm text-muted">
            An A4 portrait page. Two ribbon lines run the full page and cross at a bow in the top left corner,
            with your logo and the title GIFT. Print it for an envelope of any size.
          </p>
          <div className="grid gap-2">
            <span className="ui-field__label">Colour</span>
            <fieldset aria-label="Envelope colour" className="flex flex-wrap gap-2.5">
              {ENVELOPE_COLORS.map(({ id, name, main }) => (
                <Swatch
                  key={id}
                  color={main}
                  name={`Envelope colour ${name}`}
                  tip={name}
                  on={id === settings.colorId}
                  onClick={() => change({ colorId: id })}
                />
              ))}
            </fieldset>
          </div>
          <div className="grid gap-2">
            <span className="ui-field__label">Design size (smaller for a small envelope)</span>
            <ChipGroup
              label="Design size"
              options={ENVELOPE_SIZES}
              value={settings.sizeId}
              onChange={sizeId => change({ sizeId })}
            />
          </div>
          <ToggleRow
            label={`Centre on the envelope (ribbon line ${CENTRE_MM} mm from the left side)`}
            checked={settings.centered}
            onChange={centered => change({ centered })}
          />
          {!options.logo && (
            <p className="text-sm text-muted">
              No logo yet. Add one in Print layout settings, or on your bill receipt.
            </p>
          )}
        </div>
      </Card>
      <Card>
        <div className="mb-3 flex flex-wrap items-center gap-2">
          <div className="mr-auto">
            <h2 className="text-md font-semibold">Envelope preview</h2>
            <p className="text-xs text-muted">A4 portrait · 1 page</p>
          </div>
          <div className="flex gap-2">
            <Button disabled={isBusy} onClick={print}>
              Print
            </Button>
            <Button variant="quiet" disabled={isBusy} onClick={download}>
              Download PDF
            </Button>
          </div>
        </div>
        <div className="mx-auto max-w-110">
          <PrintPagePreview job={job} number={1} />
        </div>
      </Card>
    </div>
  )
}
