/*
 * Puts the handlers of usePress on a real button and checks that a press reaches onPress only
 * while the button is enabled.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { show } from '../../ui/testing'
import { usePress } from './usePress'

const Key = ({ disabled, onPress }: { disabled: boolean; onPress: () => void }) => (
  <button type="button" disabled={disabled} {...usePress({ onPress })}>
    Cash
  </button>
)

test.each([true, false])('a key does nothing while it is disabled: %s', disabled => {
  const onPress = vi.fn()
  show(<Key {...{ disabled, onPress }} />)
  const key = page.getByText('Cash').element()
  // As a mouse or a finger does: browsers hold back only the click.
  for (const type of ['pointerdown', 'pointerup'])
    key.dispatchEvent(new PointerEvent(type, { bubbles: true }))
  // A disabled button ignores the down, so the up that follows finds no press to finish.
  expect(onPress).toHaveBeenCalledTimes(disabled ? 0 : 1)
})
