/*
 * Checks how stored display preferences and greetings are read when they are missing, out of range
 * or malformed, and how a greeting reads with and without a name. The cases for preferences name
 * only the fields that matter to them, because toMatchObject ignores the rest.
 */
import { expect, test } from 'vitest'
import { fillGreetingName, mergeGreetings } from './greetings'
import { CELEBRATION_THEMES, normalizeDisplayPrefs } from './prefs'

test.each([
  [null, { gap: 16, muteVideo: true, itemAddVideo: false, greetingLangs: ['en', 'si'] }],
  [
    { gap: 100, slideshowSeconds: '12', fontScale: null, cartScale: 'big' },
    { gap: 64, slideshowSeconds: 12, fontScale: 80, cartScale: 100 },
  ],
  [
    { keypadSide: 'LEFT', celebrateHold: 'Timed' },
    { keypadSide: 'right', celebrateHold: 'until_next' },
  ],
  [{ celebrateThemes: ['space', 'snow'] }, { celebrateThemes: ['space'] }],
  [{ celebrateThemes: ['snow'] }, { celebrateThemes: CELEBRATION_THEMES }],
])('the preferences %j', (stored, read) => {
  expect(normalizeDisplayPrefs(stored)).toMatchObject(read)
})

// The 94 built-in greetings keep their places, so index 94 is where the business's own begin.
test('stored greetings change the built-in ones in place, and at most forty follow them', () => {
  const builtIn = mergeGreetings(null)
  expect(builtIn).toHaveLength(94)
  const own = Array.from({ length: 41 }, (_, index) => ({ id: `custom_${index}`, text: 'Hi' }))
  // "en-02" loses its hyphen and then matches no built-in id, and "custom_x" has no text, so both
  // are dropped. Of the 41 own greetings the last is cut off.
  const merged = mergeGreetings([
    { id: 'en_01', enabled: false },
    { id: 'en-02', text: 'Unknown' },
    { id: 'custom_x' },
    ...own,
  ])
  expect(merged[0]).toEqual({ ...builtIn[0], enabled: false })
  expect(merged.slice(94)).toMatchObject(own.slice(0, 40))
  // With everything switched off, the first greeting comes back on.
  const allOff = mergeGreetings(builtIn.map(({ id }) => ({ id, enabled: false })))
  expect(allOff.filter(({ enabled }) => enabled)).toEqual([builtIn[0]])
})

test.each([
  ['Thank you, {name}! Come again soon.', ' Nimal Perera', 'Thank you, Nimal! Come again soon.'],
  ['Thank you, {name}! Come again soon.', null, 'Thank you! Come again soon.'],
  ['{name}, you made our day!', '', 'You made our day!'],
  ['Thanks, {NAME}, and enjoy!', '', 'Thanks, and enjoy!'],
  ['Hello {name}', '$&', 'Hello $&'],
])('"%s" for %j', (text, name, greeting) => {
  expect(fillGreetingName(text, name)).toBe(greeting)
})
