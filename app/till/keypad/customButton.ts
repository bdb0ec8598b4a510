import { type CustomButton, valuesOfButton } from '../../data/customButtons'
import { leadingAmount } from '../cart/commands'
import { handleKeyboardInput } from '../cart/typing'
import { applyCustomValue } from '../entry/customValue'
import { openLayer } from '../screen/openLayers'
import { setSearchText, type Till } from '../screen/tillStore'

/** A person's own key: it types its value, or takes a number off the line or the bill. */
export function pressCustomButton(till: Till, button: CustomButton): void {
  const { value: text, is_shortcut } = valuesOfButton(button)
  if (is_shortcut && button.value) {
    for (const key of text) handleKeyboardInput(till, key)
  } else if (leadingAmount(text) !== null) void applyCustomValue(till, text)
  else if (/sf/i.test(text)) openLayer(till, 'customValue')
  else setSearchText(till, till.getState().entry.searchText + text)
}
