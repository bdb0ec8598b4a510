/*
 * Draws three cards of controls for the theme, the motion and the effects. Each control shows a
 * value out of `preferences` and answers a choice by calling `update` with a patch of the changed
 * field. The cards keep no state: `usePreferences` saves the patch, and the new preferences come
 * back as props. The choices stand in tables at the top, mostly shaped by `options`, and their
 * types tie each table to the field it fills.
 */
import { Card } from '../../../ui/controls/Card'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { BACKGROUNDS, TEXTURES } from '../choices'
import type { AppearancePreferences, Effects } from '../preferences'
import type { AppearanceState } from '../useAppearance'
import { Accents } from './Accents'
import { PressedButtons } from './PressedButtons'

type Look = Pick<AppearanceState, 'preferences' | 'update' | 'motionReason'>

/**
 * A value offered here must also be in the list inside `normalizeAppearance`, or saving it gives
 * the default instead.
 */
const THEMES = options<AppearancePreferences['theme']>([
  ['inherit', 'App default'],
  ['dark', 'Dark'],
  ['light', 'Light'],
  ['system', 'Follow device'],
])
const SPACINGS = options<AppearancePreferences['density']>([
  ['compact', 'Compact'],
  ['comfortable', 'Comfortable'],
])
const TEXT_SIZES = options<AppearancePreferences['textSize']>([
  [90, 'Small'],
  [100, 'Default'],
  [110, 'Large'],
])
/**
 * The stored value 'reduced' is missing here on purpose of the types: `MotionCard` shows it as
 * 'low'.
 */
const MOTIONS = options<AppearancePreferences['motion']>([
  ['auto', 'Automatic'],
  ['low', 'Low-end · static'],
  ['high', 'High-end · animated'],
])
const SPEEDS = options<AppearancePreferences['animationSpeed']>([
  ['slow', 'Slow'],
  ['normal', 'Normal'],
  ['fast', 'Fast'],
])
/**
 * Only the first letter changes, so 'none' is shown as 'None' while the stored value stays 'none'.
 */
const TEXTURE_OPTIONS = TEXTURES.map(value => ({ value, label: value[0]?.toUpperCase() + value.slice(1) }))
/**
 * The order here is the order of the switches. The type refuses an unknown effect but does not
 * notice a missing one, so a new effect needs its own row.
 */
const EFFECTS: [keyof Effects, string][] = [
  ['ripple', 'Button ripples'],
  ['glow', 'Accent glow'],
  ['glass', 'Glass surfaces'],
  ['shimmer', 'Loading shimmer'],
  ['parallax', 'Background parallax'],
]

/**
 * Being a function declaration, it is hoisted, and the tables above can call it while the module
 * loads. The pair [90, 'Small'] becomes { value: 90, label: 'Small' }.
 */
function options<Value>(pairs: readonly (readonly [Value, string])[]) {
  return pairs.map(([value, label]) => ({ value, label }))
}

export function ColorCard({ preferences, update }: Look) {
  return (
    <Card title="Theme & colours">
      <Select
        label="Theme"
        options={THEMES}
        value={preferences.theme}
        onChange={theme => update({ theme })}
      />
      <Accents preferences={preferences} update={update} />
      <div className="grid grid-cols-2 gap-3">
        <Select
          label="Spacing"
          options={SPACINGS}
          value={preferences.density}
          onChange={density => update({ density })}
        />
        <Select
          label="Text size"
          options={TEXT_SIZES}
          value={preferences.textSize}
          onChange={textSize => update({ textSize })}
        />
      </div>
    </Card>
  )
}

/**
 * A stored 'reduced' appears as 'low', because both stop the animation for the same reason in
 * `useMotionReason`. Showing it changes nothing in storage until somebody chooses.
 */
export function MotionCard({ preferences, update, motionReason }: Look) {
  return (
    <Card title="Background & motion">
      <PressedButtons
        label="Animation speed"
        options={SPEEDS.map(speed => ({ ...speed, name: `${speed.value} animation speed` }))}
        value={preferences.animationSpeed}
        onChange={animationSpeed => update({ animationSpeed })}
      />
      <Select
        label="Motion"
        options={MOTIONS}
        value={preferences.motion === 'reduced' ? 'low' : preferences.motion}
        onChange={motion => update({ motion })}
        help="Low-end device mode, reduced-motion and data-saving preferences always take priority. Your Low / High device setting stays unchanged."
      />
      <p role="status" className="text-sm">
        {motionReason ? `Animation paused: ${motionReason}` : 'Animation enabled while this tab is visible.'}
      </p>
      <div className="grid grid-cols-2 gap-3">
        <Select
          label="Background"
          options={options(BACKGROUNDS)}
          value={preferences.background}
          onChange={background => update({ background })}
        />
        <Select
          label="Texture"
          options={TEXTURE_OPTIONS}
          value={preferences.texture}
          onChange={texture => update({ texture })}
        />
      </div>
      <p className="text-xs text-muted">
        Backgrounds preview behind this panel. Animations pause while this tab is hidden.
      </p>
    </Card>
  )
}

/**
 * `update` replaces `effects` as a whole, so each switch sends a copy of all five with its own one
 * changed. A patch with just { glow: false } would lose the others, and `normalizeAppearance`
 * would turn them on again.
 */
export function EffectsCard({ preferences: { effects }, update }: Look) {
  return (
    <Card title="Animation effects">
      {EFFECTS.map(([effect, label]) => (
        <ToggleRow
          key={effect}
          as="switch"
          label={label}
          checked={effects[effect]}
          onChange={isOn => update({ effects: { ...effects, [effect]: isOn } })}
        />
      ))}
      <p className="text-xs text-muted">Effects follow your motion and device settings.</p>
    </Card>
  )
}
