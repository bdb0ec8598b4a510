/*
 * Draws the settings of the customer display as cards, where sliders, switches and choices write
 * their change through patchPrefs at once. One call of useCustomerDisplayChrome supplies the
 * preferences, the media and the sync error, and its result is passed whole to the theme chips,
 * the greetings and the media lists, so they share the same data. A simple control sends a patch
 * with its own field; the theme chips send a function that works out the patch from the
 * preferences it is given.
 */
import type { ReactNode } from 'react'
import { MAX_DISPLAY_MEDIA } from '../../../common/display/media'
import { CELEBRATION_THEMES, type CelebrationTheme, PREF_RANGES } from '../../../common/display/prefs'
import { Card } from '../../ui/controls/Card'
import { Chip } from '../../ui/controls/Chip'
import { Choice } from '../../ui/controls/Choice'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { Slider } from '../../ui/controls/Slider'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { Message } from '../../ui/form/Message'
import { Drawing } from '../celebration/Drawing'
import { THEMES } from '../celebration/themes'
import { GreetingsEditor } from './GreetingsEditor'
import { MediaList } from './MediaList'
import { sendCelebratePreview } from './mediaCalls'
import { type DisplayChrome, useCustomerDisplayChrome } from './useCustomerDisplayChrome'

/**
 * "as const" keeps the values as the literals "left" and "right" instead of any string, which is
 * what the keypadSide field needs.
 */
const SIDES = [
  { value: 'left', label: 'Left' },
  { value: 'right', label: 'Right' },
] as const
/**
 * "timed" is the value that counts: it brings up the seconds slider below, and on the display it
 * lets a celebration with a bill end by itself.
 */
const HOLDS = [
  { value: 'until_next', label: 'Continuously' },
  { value: 'timed', label: 'For a set time' },
] as const

function Section({ title, about, children }: { title: string; about: string; children: ReactNode }) {
  return (
    <Card title={title}>
      <div className="grid grid-cols-1 gap-3">
        <p className="text-muted text-sm">{about}</p>
        {children}
      </div>
    </Card>
  )
}

/** Every change holds at once, for all displays of the business. */
export function CustomerDisplaySettingsPanel() {
  const chrome = useCustomerDisplayChrome()
  // The error sticks to the top while the page scrolls, as the control that caused it may be far
  // down. Media that are not there yet show as "–" in the count, while an empty list shows 0.
  const { prefs, patchPrefs, mediaItems, syncError } = chrome

  // The name picks both the range and the field, so a slider can't get the limits of another
  // setting: slider('gap', …) moved to 24 sends { gap: 24 }. It is called as a function and not
  // used as a component, because a component made inside a render is a new type each time and
  // would mount again in the middle of a drag.
  const slider = (name: keyof typeof PREF_RANGES, label: string, unit: string) => (
    <Slider
      {...{ label, unit, ...PREF_RANGES[name] }}
      value={prefs[name]}
      onChange={value => patchPrefs({ [name]: value })}
    />
  )
  // The names are spelled out because the switch takes the value as it is, so only fields that
  // hold true or false fit.
  const toggle = (name: 'itemAddVideo' | 'idleMediaEnabled' | 'muteVideo', label: string) => (
    <ToggleRow as="switch" label={label} checked={prefs[name]} onChange={on => patchPrefs({ [name]: on })} />
  )

  return (
    <div className="grid grid-cols-1 gap-3">
      {syncError && (
        <div className="sticky top-16 z-10 rounded-control bg-bg">
          <Message isFault>{syncError}</Message>
        </div>
      )}
      <Section title="Layout" about="Adjust spacing, cart, and photos on this screen.">
        <div className="grid gap-x-6 gap-y-2 sm:grid-cols-2">
          {slider('gap', 'Space between cart and photos', 'px')}
          {slider('paddingX', 'Side padding', 'px')}
          {slider('cartScale', 'Cart size', '%')}
          {slider('keypadScale', 'Photo panel size', '%')}
          {slider('fontScale', 'Text size', '%')}
          <Choice
            label="Photo panel side"
            as="segments"
            options={SIDES}
            value={prefs.keypadSide}
            onChange={keypadSide => patchPrefs({ keypadSide })}
          />
        </div>
      </Section>
      <Section
        title="Sale complete"
        about="Greetings stay on the cart side only. By default the last greeting and bill summary stay until the next item is added. You can switch to a timed close if you want."
      >
        <Choice
          label="Keep greeting"
          as="segments"
          options={HOLDS}
          value={prefs.celebrateHold}
          onChange={celebrateHold => patchPrefs({ celebrateHold })}
        />
        {prefs.celebrateHold === 'timed' && slider('celebrateSeconds', 'Show greeting and animation', 's')}
        <ThemeChips {...chrome} />
        <GreetingsEditor {...chrome} />
      </Section>
      <Section
        title="Item video"
        about="Separate from the side videos. Plays once, only when the first item is added to an empty cart, then hides. Later items do not play it again. A 10 second video can play from 2 to 8."
      >
        {toggle('itemAddVideo', 'Play when the first item is added')}
        <MediaList list="item" {...chrome} />
      </Section>
      <Section
        title="Sale complete video"
        about="If you add a video here, it plays once when a sale is completed, then the greeting animations show. Set the seconds to play, the same way as the item video."
      >
        <MediaList list="sale" {...chrome} />
      </Section>
      <Section
        title="Side photos & videos"
        about="Uploaded videos play all day on the side of the customer display. Files are saved on the server for every user. The second screen downloads them only when it is connected."
      >
        {toggle('idleMediaEnabled', 'Play photos and videos on the side (24 hours)')}
        {slider('slideshowSeconds', 'Seconds per photo', 's')}
        {toggle('muteVideo', 'Mute videos')}
        <MediaList list="side" {...chrome} />
        <p className="text-muted text-sm">
          {mediaItems?.length ?? '–'} / {MAX_DISPLAY_MEDIA} saved for this business
        </p>
      </Section>
    </div>
  )
}

/**
 * Each theme is a chip that chooses and previews, and a chosen one has a separate button that
 * removes it. That button is missing while a single theme is left, since at least one has to stay.
 */
function ThemeChips({ prefs, patchPrefs }: DisplayChrome) {
  // Serves the drawing and the quick test in choose. The patches start from the list they are
  // handed, which may be newer than this render.
  const chosen = new Set(prefs.celebrateThemes)

  function choose(theme: CelebrationTheme) {
    // The Set guards against a double tap before the next render: adding "b" twice to ["a"] still
    // gives ["a", "b"].
    if (!chosen.has(theme))
      patchPrefs(({ celebrateThemes }) => ({ celebrateThemes: [...new Set([...celebrateThemes, theme])] }))
    // Runs for a theme that is already chosen too, so tapping a chip again asks for its preview
    // and doesn't take the theme away.
    sendCelebratePreview(theme)
  }
  function remove(theme: CelebrationTheme) {
    patchPrefs(({ celebrateThemes }) => {
      // The last theme is kept here as well, as two quick taps can both get past the hidden
      // button: from ["a", "b"], removing "a" leaves ["b"], and removing "b" next gives a patch
      // without fields.
      const others = celebrateThemes.filter(other => other !== theme)
      return others.length > 0 ? { celebrateThemes: others } : {}
    })
  }

  return (
    <fieldset className="min-w-0">
      <legend className="mb-2 font-semibold">Animations — keep one or several</legend>
      <div className="flex flex-wrap gap-2">
        {CELEBRATION_THEMES.map(theme => (
          <span key={theme} className="flex items-center">
            <Chip on={chosen.has(theme)} onClick={() => choose(theme)}>
              <Drawing shape={THEMES[theme].shapes[0]} className="size-4 text-accent" />
              {THEMES[theme].label}
            </Chip>
            {chosen.has(theme) && chosen.size > 1 && (
              <IconButton
                name={`Remove ${THEMES[theme].label}`}
                icon={close}
                size="sm"
                iconSize={14}
                onClick={() => remove(theme)}
              />
            )}
          </span>
        ))}
      </div>
    </fieldset>
  )
}
