/*
 * Draws the keypad layout for editing, with the unused keys beside or below it. The arrangement
 * belongs to the caller: a move, removal or deleted row builds a new one and passes it to
 * `onChange`, and the pool is worked out again from what comes back. A key can be dragged, or
 * tapped and then put down with a second tap; both ways end in `place`. Local state holds just the
 * slot under a dragged key and the key picked up by a tap.
 */
import { useState } from 'react'
import { type CustomButton, valuesOfButton } from '../../data/customButtons'
import { isKeyOf, type KeypadKey } from '../../till/keypad/keypadLayout'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { Group } from '../Group'
import { type Arrangement, type Pick, place, type Slot, setSlot, shownRows, unusedKeys } from './arrangement'
import { MovableKey } from './MovableKey'

interface KeyGridProps {
  arrangement: Arrangement
  buttons: readonly CustomButton[]
  onChange: (arrangement: Arrangement) => void
}

/** The slots of the layout, and below them the keys that it lacks. */
export function KeyGrid({ arrangement, buttons, onChange }: KeyGridProps) {
  const [over, setOver] = useState<Slot | null>(null)
  // `of` keeps the arrangement in which the key was picked up. Arrangements are replaced and not
  // altered, so comparing the objects is enough to notice an edit.
  const [held, setHeld] = useState<Pick & { of: Arrangement }>()
  // Any other change may have moved its slot.
  const picked = held?.of === arrangement ? held : undefined
  const pool = unusedKeys(arrangement, buttons)

  // A custom key in the layout carries its own copy of icon and label. While its button is in the
  // list, the face comes from the button, so a renamed one shows its new name. This is for
  // display; `place` still gets the stored key.
  function asItIsNow(key: KeypadKey): KeypadKey {
    const button = buttons.find(button => isKeyOf(key, button))
    const { icon: value, label } = valuesOfButton(button)
    return button ? { ...key, value, label } : key
  }

  // Serves slots and pool alike; a pool key has no `from`, and that decides what a tap on it does.
  function movable(pick: Pick) {
    const isPicked = picked?.key.id === pick.key.id
    function press() {
      // With a key in hand, a tap on a placed key puts it there. A tap on a pool key picks that
      // one up instead, or lets go if it is the same. Tapping a picked key in its own slot yields
      // an equal but new arrangement, which ends the pick as well.
      if (picked && pick.from) onChange(place(arrangement, picked, pick.from))
      else setHeld(isPicked ? undefined : { ...pick, of: arrangement })
    }
    // Takes the key's own `pick`, not the one in hand, so a drag needs no tap first.
    const drop = (slot: Slot) => onChange(place(arrangement, pick, slot))
    return (
      <MovableKey
        of={asItIsNow(pick.key)}
        isPicked={isPicked}
        onPress={press}
        onOver={setOver}
        onDrop={drop}
      />
    )
  }

  // `MovableKey` finds the slot under the pointer by `data-row` and `data-column`, so both must
  // stay on this element.
  function drawSlot(slot: Slot) {
    const { row, column } = slot
    // The row is missing when an empty layout shows its one stand-by row, and the key is missing
    // in a row shorter than `columns`; either way the slot is drawn as empty.
    const key = arrangement.rows[row]?.[column]
    const isOver = over?.row === row && over.column === column
    return (
      <div
        key={column}
        data-row={row}
        data-column={column}
        className={classes(
          'relative min-w-16 flex-1 basis-0 rounded-control',
          isOver && 'outline-2 outline-accent',
        )}
      >
        {key ? (
          <>
            {movable({ key, from: slot })}
            <button
              type="button"
              title="Remove"
              aria-label="Remove"
              className="absolute top-0 right-0 grid size-6 place-items-center rounded-control text-muted"
              onClick={() => onChange(setSlot(arrangement, slot, null))}
            >
              <Icon of={close} size={12} />
            </button>
          </>
        ) : (
          <button
            type="button"
            className="h-14 w-full rounded-control border border-line border-dashed text-muted text-sm"
            onClick={() => picked && onChange(place(arrangement, picked, slot))}
          >
            Empty
          </button>
        )}
      </div>
    )
  }

  return (
    <div className="grid grid-cols-1 items-start gap-x-6 gap-y-3.5 wide:grid-cols-[minmax(0,1fr)_18rem]">
      <Group title="Layout Preview" about="Drag a key to its place, or tap it and then tap the place.">
        <div className="-m-0.5 grid gap-1.5 overflow-x-auto overflow-y-hidden p-0.5">
          {shownRows(arrangement).map((keys, row) => {
            // Counts keys past the last visible column and leaves out gaps: with 4 columns, a row
            // of 7 slots whose sixth is null shows +2.
            const unseen = keys.slice(arrangement.columns).filter(Boolean).length
            const name = `Row ${row + 1}`
            return (
              <fieldset key={name} aria-label={name} className="flex items-center gap-1.5">
                {Array.from({ length: arrangement.columns }, (_, column) => drawSlot({ row, column }))}
                <span className="grid shrink-0 justify-items-center text-muted text-xs">
                  <IconButton
                    name="Remove Row"
                    icon={close}
                    onClick={() => onChange({ ...arrangement, rows: arrangement.rows.toSpliced(row, 1) })}
                  />
                  {unseen > 0 && <span title="More columns show these keys">+{unseen}</span>}
                </span>
              </fieldset>
            )
          })}
        </div>
      </Group>
      <Group title="Available Buttons">
        {pool.length === 0 && <p className="text-muted text-sm">All buttons are in use</p>}
        <div className="grid grid-cols-[repeat(auto-fill,minmax(5.5rem,1fr))] gap-1.5 empty:hidden">
          {pool.map(key => (
            <div key={key.id}>{movable({ key })}</div>
          ))}
        </div>
      </Group>
    </div>
  )
}
