/*
 * Offers the icon styles as buttons, each with the same sample icons drawn in its own style. A
 * click passes the id to `update`, and the pressed button follows from the preferences that come
 * back, so no state is kept here.
 */
import type { CSSProperties } from 'react'
import { Card } from '../../../ui/controls/Card'
import type { PageIconName } from '../../../ui/page/icons/glyphs'
import { ICON_STYLES } from '../../../ui/page/icons/iconStyles'
import { PageIcon } from '../../../ui/page/icons/PageIcon'
import type { AppearanceState } from '../useAppearance'
import { resolveAccentPair } from '../variables'

/**
 * One list for all styles makes them comparable. The names serve as keys and must not repeat.
 */
const SAMPLES: PageIconName[] = ['dashboard', 'suppliers', 'staff', 'bills', 'removedStock', 'settings']

export function IconStyles({ preferences, update }: Pick<AppearanceState, 'preferences' | 'update'>) {
  const [primary, secondary] = resolveAccentPair(preferences)
  // Given to the `theme` samples alone, so that they show the current accents even while another
  // style is in use. With a primary of `#ff6b35` the soft colour is 45 % of that orange and 55 %
  // of the background.
  const ownColors = {
    '--ui-icon-primary': primary,
    '--ui-icon-secondary': secondary,
    '--ui-icon-soft': `color-mix(in srgb, ${primary} 45%, var(--ui-bg))`,
  }
  return (
    <Card title="Icon style">
      <p className="text-sm text-muted">
        Five new artwork collections are shown first. Your original icons and previous colour treatments
        remain below. All use lightweight SVGs.
      </p>
      <div className="appearance-icon-styles">
        {ICON_STYLES.map(({ id, label, description }) => (
          <button
            key={id}
            type="button"
            aria-pressed={preferences.iconStyle === id}
            onClick={() => update({ iconStyle: id })}
          >
            <b>{label}</b>
            <span
              className="appearance-icon-styles__samples"
              data-ui-icons={id}
              style={id === 'theme' ? (ownColors as CSSProperties) : undefined} // React's types know no variables.
            >
              {SAMPLES.map(name => (
                <PageIcon key={name} name={name} size={32} data-preview-icon-style={id} />
              ))}
            </span>
            <small>{description}</small>
          </button>
        ))}
      </div>
    </Card>
  )
}
