/*
 * Draws a grid of page icons for each icon style, under one set of appearance variables. The names
 * come from the glyph table and the styles from their own list, so an addition to either shows up
 * here by itself.
 */
import { PAGE_ICON_GLYPHS, type PageIconName } from '../../ui/page/icons/glyphs'
import { ICON_STYLES } from '../../ui/page/icons/iconStyles'
import { PageIcon } from '../../ui/page/icons/PageIcon'
import { DEFAULT_APPEARANCE } from '../../workspace/appearance/preferences'
import { buildAppearanceVariables } from '../../workspace/appearance/variables'

const NAMES = Object.keys(PAGE_ICON_GLYPHS) as PageIconName[] // The keys of the table are these names.

/** Every page icon in every style: the family is judged side by side. */
export function PageIconSamples({ theme, size = 24 }: { theme: string; size?: number }) {
  // The variables sit on the wrapper, so the icons inside inherit the colours of the given theme
  // without touching the rest of the page. Each icon also carries the id of its section's style.
  return (
    <div style={buildAppearanceVariables(DEFAULT_APPEARANCE, theme) as object}>
      {ICON_STYLES.map(({ id, label }) => (
        <section key={id} data-icon-samples={id} className="mb-3">
          <h3 className="mb-2 text-sm text-muted">{label}</h3>
          <div className="flex flex-wrap gap-3">
            {NAMES.map(name => (
              <span key={name} title={name}>
                <PageIcon name={name} size={size} data-preview-icon-style={id} />
              </span>
            ))}
          </div>
        </section>
      ))}
    </div>
  )
}
