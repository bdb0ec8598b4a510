/*
 * Draws a greeting, a theme and labels at random, so two calls with the same input may differ.
 */
import { CLOSING_LINES } from '../../../common/display/greetingLines'
import { fillGreetingName } from '../../../common/display/greetings'
import { CELEBRATION_THEMES, type DisplayPrefs } from '../../../common/display/prefs'

/**
 * Gives undefined for an empty list, which the callers' `??` relies on.
 */
const anyOf = <Item>(items: readonly Item[]) => items[Math.floor(Math.random() * items.length)]

/** The theme and the words of one celebration, drawn by lot. */
export function buildCelebration(customerName: string | null, prefs: DisplayPrefs, forceTheme?: string) {
  const enabled = prefs.greetings.filter(greeting => greeting.enabled)
  // Enabled greetings in the chosen languages go first, then any enabled one. With none at all the
  // title is empty and the language English.
  const greeting = anyOf(enabled.filter(({ lang }) => prefs.greetingLangs.includes(lang))) ?? anyOf(enabled)
  const { lang = 'en', text = '', sub = '' } = greeting ?? {}
  // Each label is drawn separately, so a Sinhala greeting may stand above labels in both
  // languages; with any other greeting they are all English.
  const label = (english: string, sinhala: string, chance = 0.45) =>
    lang === 'si' && Math.random() < chance ? sinhala : english
  return {
    theme: CELEBRATION_THEMES.find(theme => theme === forceTheme) ?? anyOf(prefs.celebrateThemes) ?? 'hearts',
    titleLang: lang,
    title: fillGreetingName(text, customerName),
    sub: sub ? fillGreetingName(sub, customerName) : anyOf(CLOSING_LINES[lang]),
    kicker: label('Sale complete', 'විකුණුම සම්පූර්ණයි', 0.5),
    wait: label('See you on the next visit', 'නැවත හමුවෙමු', 0.5),
    totalLabel: label('Total', 'මුළු මුදල'),
    discountLabel: label('Discount', 'වට්ටම'),
    paidLabel: label('Paid', 'ගෙවූ මුදල'),
    changeLabel: label('Balance', 'ඉතිරි මුදල'),
  }
}
