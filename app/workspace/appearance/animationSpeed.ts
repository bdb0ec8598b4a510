import type { AppearancePreferences } from './preferences'

const FACTORS = { slow: 0.65, normal: 1, fast: 1.5 }

/** Also that of the change from page to page. */
export const animationSpeedFactor = (speed: AppearancePreferences['animationSpeed']): number =>
  FACTORS[speed] ?? 1
