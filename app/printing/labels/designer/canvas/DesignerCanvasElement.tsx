/*
 * Lays a graspable box over each painted element and turns what happens on it into calls to the
 * editor. A press starts a move through useElementGesture, and a double click on an element that
 * can be edited in place asks the editor to start editing. While editingId names the element, a
 * textarea fills the box and hands its text back through commitEdit. The selection frame is a
 * sibling of the box, and carries handles only when this element alone is selected and not being
 * edited.
 */
import { useState } from 'react'
import type { BarcodeTemplateElement } from '../../../../../common/labels/template'
import { Icon } from '../../../../ui/controls/Icon'
import { refresh } from '../../../../ui/controls/icons'
import { buildLabelCanvasFont, getElementFontPx } from '../../engine/layout/fonts'
import { getRotationDegrees } from '../../engine/layout/rotation'
import { kindOf } from '../elementKinds'
import type { Box } from '../model/geometry'
import { inlineEditStartText, isInlineEditable } from '../model/previewText'
import { useSettled } from '../useSettled'
import { type GestureMode, type GestureProps, useElementGesture } from './gestures'

type Props = GestureProps & { element: BarcodeTemplateElement }

/**
 * Four edges but only one corner can be dragged to resize. Each entry is both the gesture mode and
 * the data-handle value of its handle.
 */
const HANDLES: GestureMode[] = ['resize-n', 'resize-s', 'resize-e', 'resize-w', 'resize-se', 'rotate']
/**
 * Types that are not listed get undefined from the map, and so no title.
 */
const EDIT_TIPS = new Map([
  ['barcode', 'Double-click to edit preview'],
  ['qrcode', 'Double-click to edit printed QR value'],
])

/**
 * Turns millimetres into pixels: an x of 2 at zoom 14 becomes a left of 28. PagePicture also calls
 * it with a canvas scale in place of the zoom, so the result must stay plain numbers.
 */
export const placeOf = ({ x, y, width, height }: Box, zoom: number) => ({
  left: x * zoom,
  top: y * zoom,
  width: width * zoom,
  height: height * zoom,
})

/** What is grasped of an element: its outline, its handles and its text editor. The painter draws what it shows. */
export function DesignerCanvasElement(props: Props) {
  const { element, editor, view } = props
  const { selection, editingId } = useSettled(editor)
  const move = useElementGesture(props, element, 'move')
  const isEditing = editingId === element.id
  // Shared by the box and the selection frame, which keeps the two aligned when the element is
  // turned.
  const place = { ...placeOf(element, view.zoom), rotate: `${getRotationDegrees(element)}deg` }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the layer list and the inspector for it */}
      <div
        {...move}
        className="label-element"
        data-el-type={element.type}
        title={EDIT_TIPS.get(element.type)}
        style={place}
        onDoubleClick={() => isInlineEditable(element) && editor.startEdit(element.id)}
        onContextMenu={event => isEditing || event.preventDefault()}
      >
        {isEditing && <InlineEditor {...props} />}
      </div>
      {selection.includes(element.id) && (
        <div className="label-selection" style={place}>
          {!isEditing &&
            selection.length === 1 &&
            HANDLES.map(mode => <Handle key={mode} {...props} mode={mode} />)}
        </div>
      )}
    </>
  )
}

/**
 * A component of its own because every handle needs its own useElementGesture, and a hook cannot
 * be called inside a map that is only sometimes run.
 */
function Handle({ mode, ...props }: Props & { mode: GestureMode }) {
  const isTurning = mode === 'rotate'
  return (
    <span
      {...useElementGesture(props, props.element, mode)}
      data-handle={mode}
      title={isTurning ? 'Drag to rotate' : undefined}
    >
      {isTurning && <Icon of={refresh} size={12} />}
    </span>
  )
}

function InlineEditor({ element, editor, view }: Props) {
  // The starting text is worked out once, when the editor opens. It reads the store without
  // subscribing, so a later change to the design does not overwrite what is being typed.
  const [text, setText] = useState(() => inlineEditStartText(element, editor.store.getState().design))
  // Runs on Enter, on the save shortcut and on blur. A press elsewhere on the canvas ends here
  // too, since useGesture moves the focus to the canvas section.
  const commit = () => editor.commitEdit(element.id, text)
  return (
    <textarea
      aria-label={`Text of ${kindOf(element.type).label}`}
      className="label-paper size-full resize-none overflow-hidden outline-0"
      style={{
        font: buildLabelCanvasFont(element, text, getElementFontPx(element, view.zoom, text)),
        color: element.color,
        textAlign: element.text_align,
      }}
      // biome-ignore lint/a11y/noAutofocus: it opens in order to be typed into
      autoFocus
      value={text}
      onFocus={event => event.target.select()}
      onChange={event => setText(event.target.value)}
      onPointerDown={event => event.stopPropagation()}
      onBlur={commit}
      onKeyDown={event => {
        // Shift+Enter still adds a line. During composition with an input method, Enter accepts
        // the suggested characters and must not end the edit.
        const isEnter = event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing
        // Without this the textarea would also insert a line break.
        if (isEnter) event.preventDefault()
        // The designer hears the key next, and saves what is in the design by then.
        const isSave = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 's'
        if (isEnter || isSave) commit()
      }}
    />
  )
}
