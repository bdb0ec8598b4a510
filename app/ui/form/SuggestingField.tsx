/*
 * Joins the app's Field to Base UI's autocomplete: the caller holds the text and supplies the
 * list, and typing or picking reports a new text through `onChange`. The popup's open state comes
 * from `usePopupLayer`, and leaving the input closes it.
 */
import { Autocomplete as Base } from '@base-ui/react/autocomplete'
import type { ComponentProps, ReactNode } from 'react'
import { usePopupLayer } from '../layers/usePopupLayer'
import { Field, type FieldProps } from './Field'

interface SuggestingFieldProps
  extends FieldProps,
    Pick<ComponentProps<'input'>, 'placeholder' | 'maxLength' | 'name' | 'autoFocus'> {
  value: string
  /**
   * Gets typed and picked texts alike. A change caused by Escape is not passed on, so that key
   * cannot alter what was typed.
   */
  onChange: (value: string) => void
  /** Those that fit what is typed; the caller chooses them. */
  suggestions: readonly string[]
  /**
   * Changes only how a suggestion looks: picking it still enters the plain text. Without a result,
   * the text itself is shown.
   */
  renderSuggestion?: (text: string) => ReactNode
}

/** A text of one's own, with texts that were used before below it. */
export function SuggestingField(props: SuggestingFieldProps) {
  const {
    label,
    help,
    fault,
    hideLabel,
    className,
    value,
    onChange,
    suggestions,
    renderSuggestion,
    ...input
  } = props
  const popup = usePopupLayer(suggestions.length > 0)
  // `mode="none"` keeps Base UI from filtering the list again. Each text is also the key of its
  // item, so none may occur twice.
  return (
    <Field {...{ label, help, fault, hideLabel, className }}>
      {wiring => (
        <Base.Root
          mode="none"
          items={suggestions}
          {...popup}
          value={value}
          onValueChange={(text, { reason }) => reason !== 'escape-key' && onChange(text)}
        >
          <Base.InputGroup className="ui-input">
            <Base.Input {...input} {...wiring} autoComplete="off" onBlur={() => popup.onOpenChange(false)} />
          </Base.InputGroup>
          <Base.Portal>
            <Base.Positioner className="ui-popup-place" sideOffset={4}>
              <Base.Popup className="ui-popup">
                <Base.List aria-label="Suggestions">
                  {(text: string) => (
                    <Base.Item key={text} value={text} className="ui-option">
                      <span className="truncate">{renderSuggestion?.(text) ?? text}</span>
                    </Base.Item>
                  )}
                </Base.List>
              </Base.Popup>
            </Base.Positioner>
          </Base.Portal>
        </Base.Root>
      )}
    </Field>
  )
}
