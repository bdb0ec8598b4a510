/*
 * Shows one printable field of the cheque as a row that unfolds into its position, spacing and
 * size. The values come from the desk's layout, and each edit is turned by withField into a new
 * set of fields that goes back through patchLayout. Which row is unfolded is shared state of the
 * desk, so opening one folds the other. Arrow steps pass through onLeaf and size steps through
 * steppedSize, while typed figures skip both.
 */
import type { ChequeFieldKey, ChequeFieldPosition } from '../../../../common/cheques/layout'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { down, forward, minus, plus } from '../../../ui/controls/icons'
import { TextField } from '../../../ui/form/TextField'
import { patchLayout } from '../banks/layouts'
import { useDesk } from '../desk'
import { Measure, NudgePad } from './controls'
import { onLeaf, steppedSize, withField } from './moves'

/**
 * The Record type makes the compiler ask for a label as soon as a new field key is added.
 */
const CHEQUE_FIELD_LABELS: Record<ChequeFieldKey, string> = {
  date: 'Date',
  payee: 'Payee',
  amount_words_1: 'Amount in Words · Line 1',
  amount_words_2: 'Amount in Words · Line 2',
  amount_words_3: 'Amount in Words · Line 3',
  amount_figures: 'Amount (figures)',
  signature_note: 'Signature Note',
}

export function FieldCard({ name }: { name: ChequeFieldKey }) {
  const { desk, layout, selectedField } = useDesk()
  // The text may be absent; the empty default keeps the note's box a controlled input.
  const { x, y, size, ls, visible, text = '' } = layout.fields[name]
  const [label, isOpen] = [CHEQUE_FIELD_LABELS[name], selectedField === name]
  // Each call starts from the fields of this render and replaces one of them, so values that
  // belong together must go in one call, as x and y do in a nudge.
  const change = (changes: Partial<ChequeFieldPosition>) =>
    patchLayout(desk, withField(layout, name, changes))
  // The checkbox stands beside the unfolding button, so switching a field off does not open its
  // row. A nudge is rounded to a tenth and held on the leaf in both directions: x 0.2 and a press
  // to the left give -0.3, stored as 0, and a typed y beyond the lower edge is pulled back even by
  // a sideways step. The size buttons stop at 4 pt, so 4.2 less 0.5 becomes 4, while the box
  // accepts smaller figures.
  return (
    <div className={classes('rounded-control border px-3', isOpen ? 'border-accent' : 'border-line')}>
      <div className="flex items-center gap-3">
        <input
          type="checkbox"
          className="ui-check shrink-0"
          aria-label={`Print ${label}`}
          checked={visible}
          onChange={() => change({ visible: !visible })}
        />
        <button
          type="button"
          aria-expanded={isOpen}
          className="flex min-h-11 min-w-0 flex-1 items-center gap-2 py-1 text-left"
          onClick={() => desk.set({ selectedField: isOpen ? null : name })}
        >
          <span className="flex flex-1 flex-col justify-between gap-x-2 text-sm sm:flex-row sm:items-baseline">
            {label} <span className="text-muted text-xs tabular-nums">{`x:${x} y:${y} · ${size}pt`}</span>
          </span>
          <Icon of={isOpen ? down : forward} size={14} className="text-muted" />
        </button>
      </div>
      {isOpen && (
        <div className="flex flex-wrap items-center gap-4 pb-3">
          <NudgePad onStep={(dx, dy) => change(onLeaf(layout, x + dx, y + dy))} />
          <div className="grid flex-1 basis-60 grid-cols-3 gap-2">
            <Measure label="X mm" negative value={x} onChange={x => change({ x })} />
            <Measure label="Y mm" negative value={y} onChange={y => change({ y })} />
            <Measure label="Gap (mm)" value={ls} onChange={ls => change({ ls })} />
            <div className="col-span-3 grid grid-cols-[1fr_auto_auto] items-end gap-2">
              <Measure label="Size (pt)" value={size} onChange={size => change({ size })} />
              <IconButton
                name="Smaller"
                icon={minus}
                variant="quiet"
                onClick={() => change({ size: steppedSize(size, -0.5) })}
              />
              <IconButton
                name="Larger"
                icon={plus}
                variant="quiet"
                onClick={() => change({ size: steppedSize(size, 0.5) })}
              />
            </div>
            {name === 'signature_note' && (
              <TextField
                className="col-span-3"
                label="Note text"
                placeholder="e.g. Authorized signatory"
                maxLength={200}
                value={text}
                onChange={text => change({ text })}
              />
            )}
          </div>
        </div>
      )}
    </div>
  )
}
