/*
 * Checks the rewriting of ZPL text and the splitting, packing and encoding of print jobs, on short
 * literal inputs whose exact output is compared, line feeds included.
 */
import { expect, test } from 'vitest'
import {
  escposBytes,
  packJobsToMaxBytes,
  splitEscposIntoJobs,
  splitIntoStickerBatches,
  splitZplIntoJobs,
} from './labelJob'
import { capSpeed, foldRepeatedImageLabels, insertSettings, replaceSettings } from './rewriteZpl'

/**
 * `more` stands just before ^XZ, where folding puts the quantity. The line feed at the end counts
 * as part of the label.
 */
const picture = (dots: string, more = '') => `^XA^GFA,1,1,1,${dots}^FS${more}^XZ\n`
const CUT = '\x1dVA\x03'

test('only whole speeds above the highest are lowered', () => {
  expect(capSpeed('^PR8,8^PR4^PR8.5^PRE ^PR12', 5)).toBe('^PR5,8^PR4^PR8.5^PRE ^PR5')
})

test('a chosen speed and darkness replace those of the label, and are added where it has none', () => {
  const chosen = { speed: 3, darkness: 5 }
  expect(replaceSettings('^XA^PR8.5,2^PRE~SD15^MD10^MD-3^XZ', chosen)).toBe('^XA^PR3,2^PR3~SD05^XZ')
  // The second label already names its speed and darkness, so only ^MD0 is added to it.
  expect(insertSettings('^XA^FDa^XZ^XA^PR3~SD05^XZ', chosen)).toBe(
    '^XA\n^PR3\n^MD0\n~SD05\n^FDa^XZ^XA\n^MD0\n^PR3~SD05^XZ',
  )
  expect(insertSettings('^XA^FDa^XZ', { speed: null, darkness: null })).toBe('^XA^FDa^XZ')
})

test('runs of equal pictures are folded, in their order', () => {
  const [a, b] = [picture('AA'), picture('BB')]
  // The last `a` comes after `b` and starts a new run, so the quantity is 3 and not 4.
  expect(foldRepeatedImageLabels(a + a + a + b + a)).toBe(picture('AA', '^PQ3,0\n') + b + a)
})

test.each([
  ['have a quantity', picture('AA', '^PQ2').repeat(2)],
  ['are no pictures', picture('AA') + '^XA^FDa^XZ'.repeat(2)],
  ['have something between them', `${picture('AA')}~JC${picture('AA')}`],
])('labels that %s are not folded', (_what, zpl) => {
  expect(foldRepeatedImageLabels(zpl)).toBe(zpl)
})

test('jobs are split and packed without cutting a label', () => {
  const labels = splitZplIntoJobs(' ^XAa^XZ\n^XAb^XZ\n^XAlong label^XZ ')
  // Two labels of 7 characters and a line feed make exactly 15; the third has 16 and stays whole.
  expect(packJobsToMaxBytes(labels, 15)).toEqual(['^XAa^XZ\n^XAb^XZ', '^XAlong label^XZ'])
  expect(splitEscposIntoJobs(`a\n\n${CUT}\nb`)).toEqual([`a\n\n${CUT}`, `\nb${CUT}`])
  expect(splitIntoStickerBatches(Array(301).fill(0), 0).map(batch => batch.length)).toEqual([150, 150, 1])
})

test('parameters leave as one byte, Sinhala as UTF-8', () => {
  expect([...escposBytes('\x1dh\xa0ක')]).toEqual([0x1d, 0x68, 0xa0, 0xe0, 0xb6, 0x9a])
})
