/*
 * Offers a button for each kind of element that can be added, and lists the elements of the design
 * as layers. The palette only reports the chosen type to its caller, while the list calls the
 * editor directly to show, select, reorder and remove. Each of those calls replaces the editor's
 * state, and the list is drawn again from the settled design.
 */
import { TEMPLATE_ELEMENT_TYPES } from '../../../../../common/labels/catalogues'
import type { BarcodeTemplateElement, ElementType } from '../../../../../common/labels/template'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { IconButton } from '../../../../ui/controls/IconButton'
import { close, down, up } from '../../../../ui/controls/icons'
import { kindOf } from '../elementKinds'
import { Group, Hint } from '../fields'
import { addsToSelection } from '../keys'
import type { Editor } from '../model/editor'
import { useSettled } from '../useSettled'

export function Palette({ onAdd }: { onAdd: (type: ElementType) => void }) {
  return (
    <Group title="Add an element">
      <div className="col-span-full grid grid-cols-2 gap-1.5">
        {TEMPLATE_ELEMENT_TYPES.map(({ type, label }) => (
          <Button
            key={type}
            variant="quiet"
            className="justify-start gap-1 px-1.5 text-sm"
            onClick={() => onAdd(type)}
          >
            <Icon of={kindOf(type).icon} size={16} className="text-muted" />
            <span className="truncate">{label}</span>
          </Button>
        ))}
      </div>
    </Group>
  )
}

/**
 * Custom text is told apart by its first 14 characters: "Fresh from the farm" is listed with
 * "Fresh from the" after the label.
 */
function nameOf({ type, content }: BarcodeTemplateElement): string {
  const { label } = kindOf(type)
  return type === 'custom_text' && content ? `${label} — "${content.slice(0, 14)}"` : label
}

/** The element in front stands first. */
export function Layers({ editor, isMultiSelect }: { editor: Editor; isMultiSelect: boolean }) {
  const { design, selection } = useSettled(editor)
  // The last element of the array is in front, so the list runs backwards. toReversed makes a
  // copy; reversing in place would change the array that the undo steps share.
  return (
    <Group title="Layers">
      {design.elements.length === 0 && <Hint>No elements yet</Hint>}
      <ul className="col-span-full grid grid-cols-1 gap-0.5">
        {design.elements.toReversed().map(element => {
          const { id } = element
          const isSelected = selection.includes(id)
          // Bring forward moves an element one place later in the array, which is one row up: [A,
          // B, C] is listed as C, B, A, and bringing A forward gives [B, A, C], listed as C, A, B.
          // At either end there is no neighbour to swap with, and reorder does nothing. The
          // checkbox counts a missing `enabled` as shown, since only false hides the element.
          return (
            <li
              key={id}
              className={classes('flex items-center rounded-control pl-2', isSelected && 'bg-accent-medium')}
            >
              <input
                type="checkbox"
                className="ui-check"
                aria-label={`Show ${nameOf(element)}`}
                checked={element.enabled !== false}
                onChange={event => editor.updateElement(id, { enabled: event.target.checked })}
              />
              <button
                type="button"
                className="flex min-h-control min-w-0 flex-1 items-center gap-1.5 px-2 text-left text-sm"
                aria-pressed={isSelected}
                onClick={event =>
                  isMultiSelect || addsToSelection(event) ? editor.toggle(id) : editor.select([id])
                }
              >
                <Icon of={kindOf(element.type).icon} size={16} />
                <span className="truncate">{nameOf(element)}</span>
              </button>
              <IconButton size="sm" name="Bring forward" icon={up} onClick={() => editor.reorder(id, 1)} />
              <IconButton size="sm" name="Send back" icon={down} onClick={() => editor.reorder(id, -1)} />
              <IconButton size="sm" name="Remove" icon={close} onClick={() => editor.remove([id])} />
            </li>
          )
        })}
      </ul>
    </Group>
  )
}
