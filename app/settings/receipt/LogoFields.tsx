/*
 * Lets a logo be uploaded, previewed, resized and removed within the receipt form. Nothing is
 * stored here: each step only sets values of the form. An upload is drawn at the current width and
 * kept together with its original picture. Moving the slider later starts a delayed redraw, whose
 * result goes back into the same form values. The preview shows the picture beside its black and
 * white print when the two differ.
 */
import { useEffect, useEffectEvent, useMemo } from 'react'
import { pickFiles } from '../../foundation/pickFiles'
import { readLogoBitmap } from '../../printing/receipts/escpos/logo'
import { bitmapToPngDataUrl } from '../../printing/receipts/template/bitmapToPngDataUrl'
import { Button } from '../../ui/controls/Button'
import { Slider } from '../../ui/controls/Slider'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Message } from '../../ui/form/Message'
import type { Form } from '../../ui/form/useForm'
import { useTask } from '../../ui/form/useTask'
import { Group } from '../Group'
import { NO_LOGO, processLogoAtWidth, readLogoFile, resizeLogo } from './logo'
import type { Template } from './template'

/** The logo is drawn anew when the slider has rested so long. */
const REST_MS = 250

/** A dark logo on nothing would vanish in the dark theme. */
const PAPER = { background: 'white' }

export function LogoFields({ form }: { form: Form<Template> }) {
  const { logo_data, logo_preview, logo_original_dataurl, logo_print_width: width } = form.values
  const upload = useTask()
  // Decoded from the very data that is to be printed, and only again when that data changes. It is
  // empty when the data holds no readable bitmap.
  const printed = useMemo(() => {
    const bitmap = readLogoBitmap(logo_data)
    return bitmap && bitmapToPngDataUrl(bitmap)
  }, [logo_data])
  // The best picture at hand: the original, else the stored preview, else the printed bitmap. In
  // the last case photo equals printed, and the second figure is left out so as not to show the
  // same picture twice.
  const photo = logo_original_dataurl ?? logo_preview ?? printed
  // Goes by the print data and not by the picture. Data that can't be drawn therefore still counts
  // as a logo, which brings up the warning and keeps the remove button.
  const hasLogo = Boolean(logo_data)

  // Gives the effect the latest form.set without making it a dependency; otherwise a new function
  // on each render would restart the timer.
  const take = useEffectEvent(form.set)
  // Sliding from 100 to 180 in steps of 8 makes ten changes; if each follows within 250 ms, only
  // the last one leads to a redraw. The result changes the effect's own dependencies, so it comes
  // to rest only once resizeLogo returns nothing or the same values.
  useEffect(() => {
    let isWanted = true
    const timer = setTimeout(async () => {
      const resized = await resizeLogo({ logo_data, logo_preview, logo_original_dataurl }, width)
      if (resized && isWanted) take(resized)
    }, REST_MS)
    // Clearing the timer stops a redraw that has not begun. One already running can't be stopped,
    // so the flag discards its result, which would otherwise overwrite a newer width or logo.
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [logo_data, logo_preview, logo_original_dataurl, width])

  async function choose() {
    const [file] = await pickFiles({ accept: 'image/*' })
    // Nothing was picked, so the present logo stays.
    if (!file) return
    await upload.run(async () => {
      const original = await readLogoFile(file)
      // All values are set together, so the print data and its original belong to the same file.
      // If the slider moved during the work, the new logo data starts the effect again with the
      // current width.
      form.set({
        ...(await processLogoAtWidth(original, width)),
        logo_original_dataurl: original,
        show_logo: true,
      })
    })
  }

  return (
    <Group
      title="Logo / Graphic"
      about="Optional — prints as a small header graphic when enabled (default width 240px)."
    >
      <ToggleRow label="Print Logo on Receipt" {...form.toggle('show_logo')} />
      <div className="flex flex-wrap gap-2">
        <Button variant="quiet" busy={upload.isBusy} onClick={choose}>
          {hasLogo ? 'Change Logo' : 'Upload Logo'}
        </Button>
        {hasLogo && (
          <Button variant="ghost" onClick={() => form.set({ ...NO_LOGO, show_logo: false })}>
            Remove Logo
          </Button>
        )}
      </div>
      <Message isFault>{upload.fault}</Message>
      {photo && (
        <div className="flex flex-wrap gap-4 text-muted text-sm [&_img]:mt-1 [&_img]:rounded-small">
          <figure>
            <figcaption>Logo photo</figcaption>
            <img src={photo} alt="Your receipt logo" className="max-h-40 max-w-60" style={PAPER} />
          </figure>
          {printed && photo !== printed && (
            <figure>
              <figcaption>As printed (B&W)</figcaption>
              <img src={printed} alt="Thermal logo preview" className="max-h-25 max-w-35" />
            </figure>
          )}
        </div>
      )}
      {hasLogo && !photo && (
        <p className="text-sm text-warn">Logo data could not be shown — use Change Logo to re-upload.</p>
      )}
      {hasLogo && (
        <div>
          <Slider
            label="Logo print width:"
            unit="px"
            min={100}
            max={576}
            step={8}
            {...form.field('logo_print_width')}
          />
          <p className="text-muted text-sm">
            Smaller width keeps the logo compact on the slip; image is converted to black and white for
            thermal.
          </p>
        </div>
      )}
      <p className="text-muted text-sm">
        Upload a PNG/JPG. Will be auto-converted to black & white for printing.
      </p>
    </Group>
  )
}
