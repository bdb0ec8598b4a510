/*
 * Shows the side panel for the current selection: a hint when there is none, group actions for
 * several elements, or the inspector for a single one. The panel draws from the settled design,
 * while the position fields subscribe to the live one, so a drag redraws them without redrawing
 * the inspector around them. Edits go back through the editor's methods.
 */
import { useStore } from 'zustand'
import { Button } from '../../../../ui/controls/Button'
import { Group, Hint } from '../fields'
import { ElementInspector } from '../inspector/ElementInspector'
import { PositionSection } from '../inspector/placeSections'
import type { Editor } from '../model/editor'
import { useSettled } from '../useSettled'

/** The only fields that follow a drag. */
function LivePosition({ editor, id }: { editor: Editor; id: string }) {
  // A change under a gesture replaces `design` but leaves `settled` alone, so this subscription is
  // what brings each step of a drag here.
  const design = useStore(editor.store, state => state.design)
  const element = design.elements.find(one => one.id === id)
  if (!element) return null
  return (
    <PositionSection element={element} template={design} change={patch => editor.updateElement(id, patch)} />
  )
}

export function ElementPanel({ editor }: { editor: Editor }) {
  const { design, selection } = useSettled(editor)
  // The first id selected decides. An empty selection gives undefined, which matches no element
  // and leads to the hint.
  const element = design.elements.find(({ id }) => id === selection[0])
  if (!element) {
    return (
      <Group title="No element selected">
        <p className="col-span-full text-sm">
          Click an element on the canvas, or pick one from the Layers list.
        </p>
        <Hint>
          Drag on empty canvas to select several elements. Ctrl/⌘ + click toggles selection. Double-click text
          to edit; arrow keys move selected elements (Shift = 1mm). On phones, enable Multi-select, choose
          elements, then turn it off to move them together.
        </Hint>
      </Group>
    )
  }
  // Removing the group also drops its ids from the selection, which brings the hint back;
  // duplicating it selects the copies instead.
  if (selection.length > 1) {
    return (
      <Group title={`${selection.length} elements selected`}>
        <Hint>
          Drag any selected element to move the group. Arrow keys nudge the group. Ctrl/⌘ + click adds or
          removes elements.
        </Hint>
        <div className="col-span-full grid gap-2">
          <Button variant="quiet" onClick={editor.duplicateSelected}>
            Duplicate selected
          </Button>
          <Button variant="danger" onClick={() => editor.remove(selection)}>
            Remove selected
          </Button>
          <Button variant="ghost" onClick={() => editor.select([])}>
            Clear selection
          </Button>
        </div>
      </Group>
    )
  }
  // The key mounts a fresh inspector for another element, so no state held inside carries over
  // from the last one.
  return (
    <ElementInspector
      key={element.id}
      element={element}
      template={design}
      place={<LivePosition editor={editor} id={element.id} />}
      change={patch => editor.updateElement(element.id, patch)}
      onDuplicate={() => editor.duplicate(element.id)}
      onRemove={() => editor.remove([element.id])}
    />
  )
}
