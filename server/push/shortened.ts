export const LONGEST_BODY = 500

/**
 * By characters of up to four bytes, so that the whole stays within what push services take. A text may name thousands of
 * records, and nobody waits until all of it is looked at.
 */
const cut = (text: string, most: number) => {
  // Somebody may have cut it before, in the middle of a sign.
  const characters = [
    ...text
      .slice(0, 2 * most + 1)
      .toWellFormed()
      .replace(/\p{Cc}+/gu, ' ')
      // Behind a mark that turns the direction, a sum would be read from its end.
      .replace(/\p{Bidi_Control}/gu, ''),
  ]
  return characters.length > most ? `${characters.slice(0, most - 1).join('')}…` : characters.join('')
}

/** As a phone shows it. */
export const shortened = <Notice extends { title: string; body: string }>(notice: Notice): Notice => ({
  ...notice,
  title: cut(notice.title, 120),
  body: cut(notice.body, LONGEST_BODY),
})
