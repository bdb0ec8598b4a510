/*
 * Fills the window with the label designer and connects its header, toolbar, canvas and panels.
 * One editor object, made on mount, is shared by the panels, the keyboard handling and the save
 * and print actions, so a change made in one place reaches the others through it. How the canvas
 * is looked at, such as zoom and shown panels, is separate React state. A wide window puts panels
 * on both sides of the canvas; a narrow one shows setup, canvas or element panel, one tab at a
 * time.
 */
import { type ReactNode, useEffect, useEffectEvent, useId, useState } from 'react'
import { createPortal } from 'react-dom'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { classes } from '../../../ui/classes'
import { Tabs } from '../../../ui/controls/Tabs'
import { useManagementDialog } from '../../../ui/layers/useManagementDialog'
import { useMediaQuery } from '../../../ui/page/useMediaQuery'
import { CanvasToolbar } from './canvas/CanvasToolbar'
import { DesignerCanvas } from './canvas/DesignerCanvas'
import { type CanvasView, FIRST_VIEW, zoomToFit } from './canvas/view'
import { DesignerHeader } from './DesignerHeader'
import { handleDesignerKey, isInField } from './keys'
import { createEditor, type Editor } from './model/editor'
import { gridOf } from './model/sheet'
import { ElementPanel } from './panels/ElementPanel'
import { Layers, Palette } from './panels/Layers'
import { PageSetup } from './panels/PageSetup'
import { PrinterSetup } from './panels/PrinterSetup'
import { type DesignActions, useDesignActions } from './useDesignActions'
import { useSettled } from './useSettled'
import './designer.css'

/**
 * Being constant, the ids form the exact type of the tab state, so a mistyped tab name does not
 * compile.
 */
const TABS = [
  { id: 'setup', label: 'Setup' },
  { id: 'canvas', label: 'Canvas' },
  { id: 'inspector', label: 'Element' },
] as const
/**
 * Decides both the first zoom and the layout, so the two agree on what counts as wide.
 */
const WIDE = '(min-width: 901px)'
/** Both side panels together, as designer.css has them. */
const PANELS_PX = 600

function firstZoom(template: BarcodeTemplateV2): number {
  // A whole row of cells on a phone would leave each element smaller than its handles.
  if (!matchMedia(WIDE).matches) return zoomToFit(template.cell_width, innerWidth)
  // Only the room between the panels counts: a window of 1400 pixels leaves 800 for the whole grid
  // of cells.
  return zoomToFit(gridOf(template).width, innerWidth - PANELS_PX)
}

interface DesignerProps {
  template: BarcodeTemplateV2
  onSaved: () => void
  onClose: () => void
}

/** Takes the whole window. It keeps its own copy of the template, and closing it saves nothing. */
export function BarcodeTemplateDesigner({ template, onSaved, onClose }: DesignerProps) {
  const id = useId()
  // The template is read on mount only. The parent passes a new object at each of its renders, for
  // instance when the list reloads after a save, and the work in progress must not be replaced by
  // it.
  const [editor] = useState(() => createEditor(template))
  const [view, setView] = useState(() => ({ ...FIRST_VIEW, zoom: firstZoom(template) }))
  // Kept while the window is wide, though it has no effect there, so a window made narrow again
  // returns to the same tab.
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('canvas')
  const isWide = useMediaQuery(WIDE)
  const actions = useDesignActions(editor, onSaved)
  // Merges into the latest view, so two changes in one event do not undo each other.
  const changeView = (fields: Partial<CanvasView>) => setView(before => ({ ...before, ...fields }))

  // An edit in progress is cancelled first, and the selection is left alone. Otherwise the
  // selection is cleared, unless the focus is in a field. Neither step closes the designer.
  function onEscape() {
    if (editor.store.getState().editingId) editor.cancelEdit()
    else if (!isInField()) editor.select([])
  }
  function onBack() {
    onClose()
    return true
  }
  useManagementDialog(id, onEscape, { page: 'barcodeSettingsV2', mark: 'barcodeSettingsV2-editor-', onBack })

  // The listener below is added just once. Through the effect event it still reaches the current
  // `actions.save`, where an ordinary closure would hold on to the one from the first render.
  const onKey = useEffectEvent((event: KeyboardEvent) => handleDesignerKey(event, editor, actions.save))
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event)
    // Listening on the window catches shortcuts wherever the focus is; the cleanup has to pass the
    // same function for the listener to go away.
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [])

  const canvas = { editor, view, changeView }
  // Built once for both layouts, and placed either beside the canvas or under its tab, never in
  // both.
  const setup = <SetupPanel editor={editor} actions={actions} isMultiSelect={view.isMultiSelect} />
  const inspector = <ElementPanel editor={editor} />
  // Rendered into the body, so that no styles of the page's own containers can clip or shift it.
  // When narrow, `data-wide` is undefined and React leaves the attribute out altogether. The key
  // on the narrow panel gives each tab a fresh scroll container, so one tab does not start at the
  // other's scroll position.
  return createPortal(
    <div
      role="dialog"
      aria-modal="true"
      aria-label="Label designer"
      data-management-dialog={id}
      data-wide={isWide || undefined}
      className="label-designer fixed inset-0 z-100 flex flex-col bg-bg text-ink outline-0"
    >
      <DesignerHeader {...{ editor, actions, isWide, onClose }} />
      {!isWide && (
        <div className="px-3">
          <Tabs label="Designer panels" tabs={TABS} value={tab} onChange={setTab}>
            {null}
          </Tabs>
        </div>
      )}
      {isWide || tab === 'canvas' ? (
        <>
          <CanvasToolbar {...canvas} isWide={isWide} />
          <div className="relative min-h-0 flex-1 bg-raised">
            {isWide && (
              <SidePanel side="left" isShown={view.showsLeft} onShow={() => changeView({ showsLeft: true })}>
                {setup}
              </SidePanel>
            )}
            <DesignerCanvas {...canvas} />
            {isWide && (
              <SidePanel
                side="right"
                isShown={view.showsRight}
                onShow={() => changeView({ showsRight: true })}
              >
                {inspector}
              </SidePanel>
            )}
          </div>
        </>
      ) : (
        <div key={tab} className="min-h-0 flex-1 overflow-y-auto px-4">
          {tab === 'setup' ? setup : inspector}
        </div>
      )}
    </div>,
    document.body,
  )
}

/**
 * The left panel's content: page and printer settings, the elements that can be added, and the
 * layers.
 */
function SetupPanel({
  editor,
  actions,
  isMultiSelect,
}: {
  editor: Editor
  actions: DesignActions
  isMultiSelect: boolean
}) {
  // The editor's methods are handed on without their object, here and for the palette, so they
  // must not depend on `this`.
  const setup = { design: useSettled(editor).design, change: editor.updateTemplate }
  return (
    <>
      <PageSetup {...setup} />
      <PrinterSetup {...setup} isPrinting={actions.isPrinting} onTestPrint={actions.testPrint} />
      <Palette onAdd={editor.add} />
      <Layers editor={editor} isMultiSelect={isMultiSelect} />
    </>
  )
}

interface SidePanelProps {
  side: 'left' | 'right'
  isShown: boolean
  onShow: () => void
  children: ReactNode
}

/**
 * A panel at one edge of the canvas. When hidden it stays mounted, and a narrow strip at the same
 * edge brings it back: a mouse only has to move onto it, while touch and keyboard need a press, so
 * a finger passing over it opens nothing by the hover rule.
 */
function SidePanel({ side, isShown, onShow, children }: SidePanelProps) {
  // Shared by panel and strip, so that the strip appears at the edge where the panel was.
  const edge = classes('absolute inset-y-0 z-1', side === 'left' ? 'left-0' : 'right-0')
  const name = side === 'left' ? 'Show left sidebar' : 'Show right sidebar'
  return (
    <>
      {/* Only out of sight, so that it comes back scrolled to where it was. */}
      <div
        className={classes(
          edge,
          'w-(--label-panel) overflow-y-auto bg-surface px-3',
          !isShown && 'invisible',
        )}
      >
        {children}
      </div>
      {!isShown && (
        <button
          type="button"
          className={classes(edge, 'w-3 bg-accent pointer-coarse:w-6')}
          aria-label={name}
          title={name}
          onPointerEnter={event => event.pointerType === 'mouse' && onShow()}
          onClick={onShow}
        />
      )}
    </>
  )
}
