/*
 * Shows the page's sections in their order and lets the user select, reorder and add them, and
 * export or import the design. Dragging and the arrow buttons meet in `move`, which turns an id
 * and an offset into a commit. Selecting goes through `studio.set` and so adds no undo step, while
 * moving and adding go through `studio.commit`, which remembers the previous design if something
 * changed.
 */
import { useRef, useState } from 'react'
import {
  createSection,
  MOST_SECTIONS,
  moveSection,
  SECTION_TYPE_LABELS,
  type SectionType,
} from '../../../../../common/shop/design/design'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { IconButton } from '../../../../ui/controls/IconButton'
import { down, up } from '../../../../ui/controls/icons'
import { Select } from '../../../../ui/controls/Select'
import { isBusy } from '../studioState'
import { useStudio } from '../useStudio'

// The keys of that table are the types.
const TYPES = Object.entries(SECTION_TYPE_LABELS).map(([value, label]) => ({
  value: value as SectionType,
  label,
}))

export function SectionList() {
  const { studio, state } = useStudio()
  const { design, isSaving } = state
  const { sections } = design
  const [typeToAdd, setTypeToAdd] = useState<SectionType>('hero')
  // Which row is being dragged and where it stood at the start. Nothing on screen depends on it,
  // so a ref spares the list a new render.
  const dragged = useRef<{ id: string; place: number } | null>(null)

  // A negative offset moves towards the start. Dragging place 1 onto place 4 gives 4 - 1 = 3,
  // place 4 onto place 1 gives -3, and a drop on its own place gives 0.
  const move = (id: string, offset: number) => studio.commit(moveSection(design, id, offset))
  // Unlike `studio.select`, it also switches the panel to `style`, so a press in the list leads on
  // to the section's fields.
  const inspect = (selectedId: string) => studio.set({ selectedId, inspectorTab: 'section', panel: 'style' })
  // The new section goes to the end. The commit comes before the selection, so that `selectedId`
  // never names a section that the design does not hold yet.
  function add() {
    const section = createSection(typeToAdd)
    studio.commit({ sections: [...sections, section] })
    inspect(section.id)
  }

  return (
    <div className="grid grid-cols-1 gap-3 p-3">
      <div className="studio-narrow-only">
        <Button variant="ghost" onClick={() => studio.set({ panel: 'preview' })}>
          ← Back to preview
        </Button>
      </div>
      <div>
        <h3 className="flex justify-between font-semibold">
          Page sections{' '}
          <span className="font-normal text-muted">{`${sections.length}/${MOST_SECTIONS}`}</span>
        </h3>
        <p className="text-xs text-muted">Drag to reorder, or use the arrow buttons.</p>
      </div>
      <ol className="grid grid-cols-1 gap-1">
        {sections.map(({ id, type, title, hidden, mobileHidden }, place) => (
          <li
            key={id}
            className={classes(
              'flex items-center rounded-control border',
              id === state.selectedId ? 'border-accent bg-accent-light' : 'border-line',
            )}
            draggable={!isSaving}
            onDragStart={event => {
              event.dataTransfer.effectAllowed = 'move'
              dragged.current = { id, place }
            }}
            onDragEnd={() => {
              // Runs after a drop and after an abandoned drag alike. Left set, the ref would make
              // the rows accept a later drag that did not start in this list, as they allow a drop
              // whenever it is filled.
              dragged.current = null
            }}
            onDragOver={event => dragged.current && event.preventDefault()}
            onDrop={() => dragged.current && move(dragged.current.id, place - dragged.current.place)}
          >
            <button
              type="button"
              aria-current={id === state.selectedId}
              className="flex min-w-0 flex-1 items-center gap-1.5 py-2 pl-2 text-left"
              onClick={() => inspect(id)}
            >
              <span aria-hidden className="cursor-grab text-muted">
                ⠿
              </span>
              <span className="min-w-0">
                <span className="block truncate text-sm font-semibold">
                  {title || SECTION_TYPE_LABELS[type]}
                </span>
                <span className="block text-xs text-muted">
                  {SECTION_TYPE_LABELS[type]}
                  {hidden ? ' · Hidden' : mobileHidden ? ' · Desktop only' : ''}
                </span>
              </span>
            </button>
            <IconButton
              size="sm"
              icon={up}
              name={`Move ${title || type} up`}
              disabled={isSaving || place === 0}
              onClick={() => move(id, -1)}
            />
            <IconButton
              size="sm"
              icon={down}
              name={`Move ${title || type} down`}
              disabled={isSaving || place === sections.length - 1}
              onClick={() => move(id, 1)}
            />
          </li>
        ))}
      </ol>
      <Select label="Add a section" options={TYPES} value={typeToAdd} onChange={setTypeToAdd} />
      <Button variant="quiet" disabled={isSaving || sections.length >= MOST_SECTIONS} onClick={add}>
        + Add section
      </Button>
      <div className="flex flex-wrap justify-between">
        <Button variant="ghost" size="sm" onClick={studio.exportFile}>
          Export design
        </Button>
        <Button variant="ghost" size="sm" disabled={isBusy(state)} onClick={studio.importFile}>
          Import design
        </Button>
      </div>
    </div>
  )
}
