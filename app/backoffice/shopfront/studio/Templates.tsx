/*
 * Shows the design templates as cards and applies the one that is clicked to the draft held by the
 * studio. TemplateCards does the work and takes its list as a prop, while Templates adds the
 * heading and the way back to the editor. Each card carries a small drawing made from the
 * template's own colours, font and layout.
 */
import { FONT_STACKS } from '../../../../common/shop/design/design'
import { SHOP_TEMPLATES, type ShopTemplate } from '../../../../common/shop/design/templates'
import { cssVariables } from '../../../shop/renderer/cssVariables'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { useStudio } from './useStudio'

export function Templates() {
  const { onNavigate } = useStudio()
  return (
    <>
      <div className="flex flex-wrap items-end justify-between gap-3">
        <div>
          <h2 className="text-xl font-semibold">A beautiful place to begin.</h2>
          <p className="text-muted">
            Six starting points. Every colour, section and collection is yours to change.
          </p>
        </div>
        <Button variant="quiet" onClick={() => onNavigate('editor')}>
          Back to editor
        </Button>
      </div>
      <TemplateCards templates={SHOP_TEMPLATES} />
    </>
  )
}

/**
 * applyTemplate answers false while an upload is running. The && then skips the navigation, so the
 * user stays on the cards, and the studio's notice says why. The "Current" mark compares the
 * template id stored in the design with that of the card.
 */
export function TemplateCards({ templates }: { templates: readonly ShopTemplate[] }) {
  const { studio, state, settings, onNavigate } = useStudio()
  return (
    <div className="grid grid-cols-1 gap-space sm:grid-cols-2 wide:grid-cols-3">
      {templates.map(template => (
        <button
          key={template.id}
          type="button"
          className="studio-tile"
          onClick={() => studio.applyTemplate(template.id, settings) && onNavigate('editor')}
        >
          <Miniature template={template} />
          <span className="mt-2 flex min-h-6 items-center justify-between gap-2">
            <b className="font-semibold">{template.name}</b>
            {state.design.template === template.id ? (
              <State tone="good">Current</State>
            ) : (
              <span className="text-sm text-accent-ink">Use template ↗</span>
            )}
          </span>
          <span className="text-sm text-muted">{template.subtitle}</span>
        </button>
      ))}
    </div>
  )
}

function Miniature({ template }: { template: ShopTemplate }) {
  // The colours are taken by position: page, accent, tint. Another order in a template would still
  // compile but paint the wrong parts.
  const [page, accent, tint] = template.colors
  return (
    <span
      aria-hidden
      className="studio-miniature"
      data-layout={template.layout}
      style={cssVariables({ page, accent, tint, font: FONT_STACKS[template.font] })}
    >
      <span className="studio-miniature__bar">
        <i />
        <i />
      </span>
      <span className="studio-miniature__hero">
        <b>Aa</b>
        <i />
      </span>
      <i />
      <i />
      <i />
      <i />
    </span>
  )
}
