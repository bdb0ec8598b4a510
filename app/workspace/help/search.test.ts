/*
 * Checks that the help topics agree with the ids shared with the server, and that the search finds
 * the right sections.
 */
import { expect, test } from 'vitest'
import { HELP_TOPIC_IDS } from '../../../common/help/guides'
import { matches, sectionsFor } from './search'

const sections = sectionsFor(() => true)

test('the server takes a video for each topic of the page, and for no other', () => {
  // The order counts too: a topic moved in the catalogue must move in `HELP_TOPIC_IDS`.
  expect(sections.flatMap(({ topics }) => topics.map(({ id }) => id))).toEqual(HELP_TOPIC_IDS)
})

test.each([
  [' POS.hold ', ['pos']],
  ['add edit product', ['products']],
  ['spaceship', []],
  ['  ', sections.map(({ id }) => id)],
])('searching for "%s"', (search, found) => {
  expect(sections.filter(section => matches(section, search)).map(({ id }) => id)).toEqual(found)
})
