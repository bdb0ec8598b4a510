/*
 * Shows the form that fits one bank's cheque layout to paper, in sections that fold open one at a
 * time. The layout, and which section is open, come from the desk through useDesk. Edits to the
 * layout's figures and switches go back through patchLayout, so the next render shows what was
 * stored rather than a local copy. Picking or removing a picture and saving the bank's name take
 * their own calls, and the buttons at the foot end the editing or drop the user's own changes.
 */
import type { ReactNode } from 'react'
import {
  CHEQUE_FIELDS,
  type ChequeBankLayout,
  chequeLayoutSettingsPayload,
} from '../../../../common/cheques/layout'
import { pickFiles } from '../../../foundation/pickFiles'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Chip } from '../../../ui/controls/Chip'
import { Icon } from '../../../ui/controls/Icon'
import { down, forward } from '../../../ui/controls/icons'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { TextField } from '../../../ui/form/TextField'
import { useTask } from '../../../ui/form/useTask'
import { useChangedWork } from '../../../ui/layers/unsavedWork'
import { patchLayout } from '../banks/layouts'
import { removeChequeImage, uploadChequeImage } from '../banks/leafImage'
import { saveBankName } from '../banks/manageBanks'
import { type EditorSection, useDesk } from '../desk'
import { Measure, NudgePad, ZoomSlider } from './controls'
import { FieldCard } from './FieldCard'
import { DoneButton, ResetButton } from './LayoutButtons'
import { toTenth } from './moves'

/**
 * The order here is the order in the three-column grid. "as const" keeps each key a literal, so it
 * can index layout.cross and name the one measure that takes no minus, line_width_mm.
 */
const CROSS_MEASURES = [
  ['x_mm', 'X (mm)'],
  ['y_mm', 'Y (mm)'],
  ['length_mm', 'Length (mm)'],
  ['gap_mm', 'Gap (mm)'],
  ['line_width_mm', 'Line width'],
] as const

/** Fits a bank's layout to real leaves. The preview follows at once; "Done" saves. */
export function ChequeLayoutEditor() {
  const { desk, layout, isOwner } = useDesk()
  // A string is compared by its content, so a render that builds an equal payload anew hands over
  // an equal value. Only what chequeLayoutSettingsPayload puts in counts here.
  useChangedWork(JSON.stringify(chequeLayoutSettingsPayload(layout)))
  // Takes just the keys that differ. A nested object has to be passed whole, which is why the
  // crossing measures spread layout.cross before replacing one of its values.
  const change = (changes: Partial<ChequeBankLayout>) => patchLayout(desk, changes)
  const { print_offset_x_mm: x, print_offset_y_mm: y } = layout
  // Both axes go in one change, so an edit of one has to pass the other along. Steps of the pad
  // are rounded to a tenth first: 1.23 and a press to the right give 1.73, stored as 1.7. Typed
  // offsets are not rounded here, and neither way is held to the leaf, as a shift may well be
  // negative.
  const setOffset = (print_offset_x_mm: number, print_offset_y_mm: number) =>
    change({ print_offset_x_mm, print_offset_y_mm })

  // The name is patched into the layout with each keystroke, but saveBankName runs only when the
  // box loses focus. The alignment badge is empty at 0, 0, while 0 and -1.5 show "0, -1.5 mm".
  // Emptying a size box stores its fallback (180, 80 or 38) instead of 0, and a stored line length
  // of 0 is shown as 38 too.
  return (
    <Card title={isOwner ? 'Edit Default Layout' : 'Edit My Layout'}>
      <p className="-mt-2 mb-3 text-muted text-xs">Tap a field to nudge it • drag in the preview</p>
      {isOwner && (
        <Section id="name" title="Bank Name">
          <TextField
            label="Bank Name"
            hideLabel
            placeholder="Enter bank name…"
            maxLength={120}
            value={layout.name}
            onChange={name => change({ name })}
            onBlur={() => saveBankName(desk)}
          />
          <ToggleRow
            label='Year "20" already printed on cheque'
            help={
              <>
                Only the last 2 digits of the year are printed (e.g. <b>26</b> instead of <b>2026</b>).
              </>
            }
            checked={layout.year_20_preprinted}
            onChange={year_20_preprinted => change({ year_20_preprinted })}
          />
        </Section>
      )}
      <ImageSection />
      <Section id="offset" title="Printer Alignment" badge={x || y ? `${x}, ${y} mm` : ''}>
        <Hint>Print one test PDF, measure how far text landed off, then nudge here.</Hint>
        <div className="flex flex-wrap items-center gap-4">
          <NudgePad isBig onStep={(dx, dy) => setOffset(toTenth(x + dx), toTenth(y + dy))} />
          <div className="flex flex-1 basis-44 flex-col gap-2">
            <Measure label="X offset (right +)" negative value={x} onChange={x => setOffset(x, y)} />
            <Measure label="Y offset (down +)" negative value={y} onChange={y => setOffset(x, y)} />
            <Button variant="quiet" onClick={() => setOffset(0, 0)}>
              Zero offset
            </Button>
          </div>
        </div>
      </Section>
      <Section id="fields" title="Fields & Positions">
        <div className="flex flex-col gap-1.5">
          {CHEQUE_FIELDS.map(name => (
            <FieldCard key={name} name={name} />
          ))}
        </div>
        <Hint>
          Tip: drag a field in the preview, or tap a row above and use the arrow pad for 0.5 mm nudges.
        </Hint>
      </Section>
      <Section id="size" title="Cheque Size & Words Wrap">
        <div className="grid grid-cols-2 gap-2">
          <Measure
            label="Width (mm)"
            otherwise={180}
            value={layout.width_mm}
            onChange={width_mm => change({ width_mm })}
          />
          <Measure
            label="Height (mm)"
            otherwise={80}
            value={layout.height_mm}
            onChange={height_mm => change({ height_mm })}
          />
        </div>
        <Measure
          label="Amount-in-words · max characters per line"
          kind="whole"
          otherwise={38}
          value={layout.words_chars_per_line || 38}
          onChange={words_chars_per_line => change({ words_chars_per_line })}
        />
        <ZoomSlider label="Preview zoom" />
      </Section>
      <Section id="cross" title="Crossed-Cheque Lines">
        <div className="grid grid-cols-3 gap-2">
          {CROSS_MEASURES.map(([key, label]) => (
            <Measure
              key={key}
              label={label}
              negative={key !== 'line_width_mm'}
              value={layout.cross[key]}
              onChange={value => change({ cross: { ...layout.cross, [key]: value } })}
            />
          ))}
        </div>
        <Hint>Toggle "Cross" in the form below to draw these lines.</Hint>
      </Section>
      <div className="sticky bottom-[var(--footer,0px)] -mb-3 flex justify-end gap-2 border-line border-t bg-surface py-3">
        <ResetButton />
        <DoneButton variant="primary" />
      </div>
    </Card>
  )
}

/**
 * Its task covers the upload alone: while that is busy, "Remove" is disabled, so a removal cannot
 * be started from here in the middle of it.
 */
function ImageSection() {
  const { desk, layout, isOwner } = useDesk()
  const uploading = useTask()
  async function upload() {
    // Picking gives a list, of which the first file counts. An empty list leaves "file" undefined,
    // and no upload starts.
    const [file] = await pickFiles({ accept: 'image/*' })
    if (file) await uploading.run(() => uploadChequeImage(desk, file))
  }
  // The user's own picture wins over the bank's default in the badge. The buttons and the switch
  // go by layout.image instead. The PDF draws the picture only if there is one and image_in_pdf is
  // on.
  return (
    <Section
      id="image"
      title="Background Image"
      badge={layout.cheque_user_image_url ? 'custom' : layout.cheque_default_image_url ? 'default' : ''}
    >
      <div className="flex gap-2">
        <Button variant="quiet" busy={uploading.isBusy} onClick={upload}>
          {layout.image ? 'Replace Image' : 'Upload Image'}
        </Button>
        {layout.image && (
          <Button variant="quiet" disabled={uploading.isBusy} onClick={() => removeChequeImage(desk)}>
            Remove
          </Button>
        )}
      </div>
      {layout.image && (
        <ToggleRow
          label="Embed image in printed PDF"
          checked={layout.image_in_pdf}
          onChange={image_in_pdf => patchLayout(desk, { image_in_pdf })}
        />
      )}
      <Hint>{`Upload a scan/photo of your cheque. ${isOwner ? '' : 'This image is only used by you.'}`}</Hint>
    </Section>
  )
}

/** One is open at a time. */
function Section({
  id,
  title,
  badge,
  children,
}: {
  /**
   * Stored in the desk as the open section, so two sections must not share an id.
   */
  id: EditorSection
  title: string
  badge?: string
  children: ReactNode
}) {
  // The open section lives in the desk and not in each Section, and that is what closes the
  // others: with "fields" open, a click on "size" stores "size", and both compare anew. A click on
  // the open one stores null. Closed children are unmounted, so their local state, such as a
  // half-typed figure, is gone.
  const { desk, section } = useDesk()
  const isOpen = section === id
  return (
    <div className="border-line border-t">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          className="flex min-h-11 w-full items-center gap-2 text-left font-semibold text-sm"
          onClick={() => desk.set({ section: isOpen ? null : id })}
        >
          <span className="flex-1">{title}</span> {badge && <Chip>{badge}</Chip>}
          <Icon of={isOpen ? down : forward} size={14} className="text-muted" />
        </button>
      </h3>
      {isOpen && <div className="flex flex-col gap-3 pb-3">{children}</div>}
    </div>
  )
}

/**
 * Takes a single string, so a hint with a variable part has to be one template literal, as in
 * ImageSection.
 */
const Hint = ({ children }: { children: string }) => <p className="text-muted text-xs">{children}</p>
