/*
 * Checks the exact commands that open a label and choose its font, with the fallbacks for unusable
 * settings.
 */
import { expect, test } from 'vitest'
import { buildZplFontCommand, buildZplTextHeader } from './zplText'

const unicode = { print_protocol: 'zpl_unicode', zpl_font_file_preset: 'custom' }

// In the first row the protocol's own text mode wins over the template's 'utf8'. In the last, path
// and letter do not fit their patterns, so the default file and Z take their place.
test.each([
  [{ print_protocol: 'unknown', zpl_text_mode: 'utf8' }, '^CI0\n'],
  [{ print_protocol: 'zpl_image', zpl_text_mode: 'utf8' }, '^CI28\n'],
  [{ zpl_text_mode: 'unicode_font', zpl_font_letter: '  q' }, '^CI28\n^CWq,E:ARIUNI.FNT\n'],
  [{ ...unicode, zpl_font_file: ' R:OWN.TTF ' }, '^CI28\n^CWZ,R:OWN.TTF\n'],
  [{ ...unicode, zpl_font_file: 'E:A.TTF^XZ~JR', zpl_font_letter: '^' }, '^CI28\n^CWZ,E:ARIUNI.FNT\n'],
])('labels of %j begin with %j', (template, header) => {
  expect(buildZplTextHeader(template)).toBe(header)
})

test('letters are whole dots, and never too small to read', () => {
  // 3.4 rounds to 3 and is raised to 8, 20.5 rounds to 21, and an empty rotation becomes N.
  expect(buildZplFontCommand({}, '', 3.4, 20.5)).toBe('^A0N,8,21')
  expect(buildZplFontCommand(unicode, 'R', 20, 20)).toBe('^A@R,20,20,E:ARIUNI.FNT')
})
