/*
 * Shows the look settings in a full-size dialog, with a preview beside them. One `useAppearance`
 * call supplies the preferences, the `update` that the editors share, and the props that put the
 * look on the surface around tabs and preview. A choice in an editor goes through `update` and
 * comes back to all of them with the next render.
 */
import './appearanceDialog.css'
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Tabs } from '../../../ui/controls/Tabs'
import { Dialog } from '../../../ui/layers/Dialog'
import { DEFAULT_APPEARANCE } from '../preferences'
import { useAppearance } from '../useAppearance'
import { AppearancePreview } from './AppearancePreview'
import { IconStyles } from './IconStyles'
import { ColorCard, EffectsCard, MotionCard } from './LookCards'

/**
 * `as const` keeps the ids literal, so the tab state can hold only one of them.
 */
const TABS = [
  { id: 'appearance', label: 'Appearance' },
  { id: 'icons', label: 'Icons' },
] as const

interface AppearanceDialogProps {
  /** Whose look is changed; nobody's before somebody signs in. */
  userId?: string | number | null
  /**
   * Called by the Done button and by the dialog's own closing alike. Neither saves or reverts
   * anything.
   */
  onClose: () => void
}

/** Every choice counts at once, and the page behind the dialog shows it. */
export function AppearanceDialog({ userId, onClose }: AppearanceDialogProps) {
  // Called once here and handed down, so that cards, icon styles and surface work from the same
  // preferences.
  const appearance = useAppearance(userId)
  // Only `icons` is asked for by name below; a further tab would show the cards until it gets a
  // branch of its own.
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('appearance')
  return (
    <Dialog
      size="full"
      closeName="Close appearance"
      focusesClose
      onClose={onClose}
      title={
        <>
          <small className="appearance-dialog__overline" aria-hidden="true">
            MAKE IT YOURS
          </small>
          Appearance
        </>
      }
      footer={
        <>
          <Button variant="ghost" onClick={() => appearance.update(DEFAULT_APPEARANCE)}>
            Reset appearance
          </Button>
          <span className="m-auto text-xs text-muted">Saved on this device</span>
          <Button onClick={onClose}>Done</Button>
        </>
      }
    >
      <p className="text-muted">Choose what feels comfortable. Changes save automatically.</p>
      <div {...appearance.surfaceProps} className="appearance-dialog appearance-surface">
        <Tabs label="Appearance sections" tabs={TABS} value={tab} onChange={setTab}>
          {tab === 'icons' ? (
            <IconStyles {...appearance} />
          ) : (
            <div className="appearance-dialog__cards">
              <ColorCard {...appearance} />
              <MotionCard {...appearance} />
              <EffectsCard {...appearance} />
            </div>
          )}
        </Tabs>
        <AppearancePreview />
      </div>
    </Dialog>
  )
}
