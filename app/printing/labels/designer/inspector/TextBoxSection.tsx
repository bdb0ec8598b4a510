/*
 * Edits a text box as a whole: the line of text with its placeholders, the arrangement, the list
 * of children and the background. Field edits go through `changeWithChildren`, which stores the
 * children together with the patch, while reordering takes its patch from `swapChildren`, which
 * already contains them. Choosing and adding a child are handed to the caller by `onChoose` and
 * `onAdd`. Whether the box is inline decides between line alignment and a gap in millimetres, and
 * which closing hint appears.
 */
import { TEMPLATE_ELEMENT_TYPES } from '../../../../../common/labels/catalogues'
import { getPrintProtocol } from '../../../../../common/labels/printProtocols'
import type { ElementType } from '../../../../../common/labels/template'
import { Button } from '../../../../ui/controls/Button'
import { IconButton } from '../../../../ui/controls/IconButton'
import { down, up } from '../../../../ui/controls/icons'
import { Select } from '../../../../ui/controls/Select'
import { TextArea } from '../../../../ui/form/TextArea'
import { MOST_BOX_LEVELS } from '../../engine/layout/flatten'
import { getTextBoxContent } from '../../engine/layout/textBox'
import { isInlineTextBox } from '../../engine/layout/textBoxLayout'
import { kindOf } from '../elementKinds'
import { fieldsOf, Group, Hint, optionsOf } from '../fields'
import { swapChildren } from '../model/boxChildren'
import { Background } from './FontSection'
import type { Inspected } from './inspected'

/**
 * The keys are the values stored in `box_layout`; the texts are what the user reads.
 */
const LAYOUTS = optionsOf({ row: 'Side by side', column: 'Top to bottom' })
const SIDES = optionsOf({ left: 'Left', center: 'Center', right: 'Right' })

/**
 * `chosenId` marks the pressed row in the list of children and may be absent, in which case no row
 * is marked. The component keeps no selection of its own, so the caller has to pass the new id
 * back after `onChoose`.
 */
interface TextBoxSectionProps extends Inspected {
  chosenId?: string
  onChoose: (id: string) => void
  onAdd: (type: ElementType) => void
}

export function TextBoxSection({
  element: box,
  template,
  change,
  inBox,
  chosenId,
  onChoose,
  onAdd,
}: TextBoxSectionProps) {
  // A box without stored children is treated as empty, so the list and the hint below can map over
  // it without a check.
  const children = box.elements ?? []
  // The line names the children by their tokens, which a box of the older form has not stored yet.
  const changeWithChildren: typeof change = patch => change({ ...patch, elements: children })
  // The default alignment comes before the spread, so a stored `text_align` wins and "center"
  // shows when the box has none. It is a default for display: nothing is written until the user
  // changes a field.
  const field = fieldsOf<typeof box>({ text_align: 'center', ...box }, changeWithChildren)
  // Taken from the box itself. It is not `inBox.isInline`, which tells how the parent of this box
  // lays out its children.
  const isInline = isInlineTextBox(box)
  // Keeps nesting within `MOST_BOX_LEVELS`. A box on the label itself has no `inBox` and counts as
  // depth 0. With a limit of 3, for example, boxes at depth 0 and 1 could take another text box
  // and one at depth 2 could not; other types are offered at every depth.
  const offered = TEMPLATE_ELEMENT_TYPES.filter(
    ({ type }) => type !== 'text_box' || (inBox?.depth ?? 0) < MOST_BOX_LEVELS - 1,
  )
  return (
    <Group title="Text box contents">
      <TextArea
        label="Text and fields"
        className="col-span-full"
        spellCheck={false}
        help="Type spaces, prefixes and separators around the placeholders. Each field keeps its own format."
        value={getTextBoxContent(box)}
        onChange={box_content => changeWithChildren({ box_content })}
      />
      <Hint>{`Available fields ${children.map(child => `{${child.box_token}}`).join(' ')}`}</Hint>
      {field.choice('Arrange elements', 'box_layout', LAYOUTS)}
      {isInline
        ? field.choice('Line alignment', 'text_align', SIDES)
        : field.number('Gap (mm)', 'box_gap_mm', { absent: 0.4, max: 20 })}
      <Select
        label="Add element inside box"
        className="col-span-full"
        placeholder="Choose an element…"
        options={offered.map(({ type, label }) => ({ value: type, label }))}
        value={null}
        onChange={onAdd}
      />
      <fieldset aria-label="Elements inside text box" className="col-span-full grid min-w-0 gap-1">
        {children.map((child, at) => {
          // Children have no name of their own here, so the row and its arrow buttons are named
          // after the kind, with a number counted from 1.
          const { label } = kindOf(child.type)
          // Returns a click handler, so the patch is computed at the click and not during
          // rendering. Step -1 moves up and 1 moves down; the buttons at both ends are disabled,
          // which keeps `at + step` inside the list.
          const move = (step: number) => () => change(swapChildren(box, at, at + step))
          return (
            <div key={child.id} className="flex min-w-0 items-center">
              <Button
                variant={child.id === chosenId ? 'accent-soft' : 'quiet'}
                className="min-w-0 flex-1 justify-start"
                aria-pressed={child.id === chosenId}
                onClick={() => onChoose(child.id)}
              >
                <span className="truncate">{`${at + 1}. ${label}${child.enabled === false ? ' (off)' : ''}`}</span>
              </Button>
              <IconButton name={`Move ${label} up`} icon={up} disabled={at === 0} onClick={move(-1)} />
              <IconButton
                name={`Move ${label} down`}
                icon={down}
                disabled={at === children.length - 1}
                onClick={move(1)}
              />
            </div>
          )
        })}
      </fieldset>
      <Background element={box} change={change} />
      <Hint>
        Choose an element above to edit its font, content and format below.{' '}
        {isInline
          ? 'Spacing comes from the text you type. The whole line shrinks together to fit.'
          : 'Elements automatically share the box space.'}
      </Hint>
      {getPrintProtocol(template).id !== 'zpl_image' && (
        <Hint>Native printer fonts can affect fit. Use ZPL Image on Zebra printers to match the canvas.</Hint>
      )}
    </Group>
  )
}
