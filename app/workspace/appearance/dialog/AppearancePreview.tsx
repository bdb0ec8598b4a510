/*
 * Draws a small sample page of real controls, so that a look can be judged before the dialog is
 * closed. It takes no props and reads no preferences: the look has to reach it through the styles
 * of the surface it is placed in. Its own state serves only the size choice and the sample switch,
 * and nothing of it is saved.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Spinner } from '../../../ui/controls/Spinner'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import type { PageIconName } from '../../../ui/page/icons/glyphs'
import { PageIcon } from '../../../ui/page/icons/PageIcon'
import { PressedButtons } from './PressedButtons'

/**
 * The values end up in the `data-preview` attribute of the box, so they have to match what the
 * styles select by.
 */
const SIZES = [
  { value: 'web', label: 'Web' },
  { value: 'mobile', label: 'Mobile' },
] as const
/**
 * Icon name and title. The name is also the React key, so no icon may appear twice. The tiles are
 * plain spans and lead nowhere.
 */
const TILES: [PageIconName, string][] = [
  ['pos', 'Point of Sale'],
  ['products', 'Products'],
  ['reports', 'Reports'],
  ['settings', 'Settings'],
]

/** A little of everything, in the look that is being chosen. */
export function AppearancePreview() {
  // Changes only an attribute: the same elements are rendered for `web` and `mobile`, and any
  // difference between them is left to the styles.
  const [size, setSize] = useState<(typeof SIZES)[number]['value']>('web')
  // Starts switched on, so that the accent of an active switch can be seen without a click. It
  // belongs to the sample alone and alters no setting.
  const [isOn, setOn] = useState(true)
  return (
    <aside className="appearance-preview" aria-label="Live appearance preview">
      <header>
        <h3>Live preview</h3>
        <PressedButtons label="Preview size" hideLabel options={SIZES} value={size} onChange={setSize} />
      </header>
      {/* biome-ignore lint/a11y/useSemanticElements: a picture of a page is no set of fields */}
      <div
        role="group"
        className="appearance-preview__box"
        aria-label="Appearance preview"
        data-preview={size}
      >
        <div className="appearance-preview__head">
          <img src={`${import.meta.env.BASE_URL}icon.svg`} alt="" width={28} height={28} />
          <span>
            <b>Your workspace</b>
            <small>Your colours and motion.</small>
          </span>
          <span className="ui-chip">Ready</span>
        </div>
        <div className="appearance-preview__tiles">
          {TILES.map(([name, title]) => (
            <span key={name}>
              <i>
                <PageIcon name={name} size={26} />
              </i>
              {title}
            </span>
          ))}
        </div>
        <div className="appearance-preview__row">
          <Button size="sm">Try a ripple</Button>
          <ToggleRow as="switch" label="Preview switch" checked={isOn} onChange={setOn} />
          <Spinner />
        </div>
        <div className="ui-skeleton" aria-hidden="true">
          <i />
        </div>
        <progress value={64} max={100} aria-label="Sample progress" />
        <div className="appearance-preview__dots" aria-hidden="true">
          <i />
          <i />
          <i />
        </div>
        <small>Preview only. App layout adapts to your screen.</small>
      </div>
      <p className="text-xs text-muted">
        Changes apply instantly to Login, Dashboard and navigation. Your existing Low / High device setting
        stays unchanged.
      </p>
    </aside>
  )
}
