/*
 * Checks the crop arithmetic with plain numbers: the size of the stored photo, the limits of the
 * box and the centre of several fingers.
 */
import { expect, test } from 'vitest'
import { CROP_CENTER_ANCHOR, croppedSize, placeCropBox, pointerCentroid, WHOLE_PHOTO } from './crop'

test('a photo is cut to its frame, made smaller and never larger', () => {
  const cut = (frame: number, longestSide: number) =>
    croppedSize(
      { width: 4000, height: 3000 },
      placeCropBox({ image: 4 / 3, frame }, 1, CROP_CENTER_ANCHOR),
      longestSide,
    )
  expect(cut(1, 1000)).toEqual({ width: 1000, height: 1000 })
  // The box keeps the full width, and 1800 / 1.586 rounds to 1135.
  expect(cut(1.586, 1800)).toEqual({ width: 1800, height: 1135 })
  expect(croppedSize({ width: 600, height: 400 }, WHOLE_PHOTO, 1800)).toEqual({ width: 600, height: 400 })
})

test('the box stops at the edge, and fingers have a middle and a spread', () => {
  // The frame takes half the width, and zoom 2 halves both sides. The wanted point lies far
  // outside, so x stops at 1 - 0.25.
  expect(placeCropBox({ image: 2, frame: 1 }, 2, { x: 5, y: -1 })).toEqual({
    x: 0.75,
    y: 0,
    width: 0.25,
    height: 0.5,
  })
  expect(
    pointerCentroid([
      { x: 0, y: 10 },
      { x: 200, y: 10 },
    ]),
  ).toEqual({ x: 100, y: 10, radius: 100 })
})
