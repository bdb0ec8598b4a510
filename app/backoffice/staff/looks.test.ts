/*
 * Pins exact initials and colours, so a change to the hash or the palettes shows up here.
 */
import { expect, test } from 'vitest'
import { initialsOf } from './initials'
import { avatarColor, placeColor } from './ownColors'

test('people and places keep their initials and colours from one device to the next', () => {
  expect(['asha kumari perera', 'Asha', ' '].map(initialsOf)).toEqual(['AP', 'AS', '?'])
  // "A" has code 65, and 65 % 10 picks index 5.
  expect(['', 'A', 'Sales Associate'].map(avatarColor)).toEqual(['#FF6B6B', '#DDA0DD', '#FF6B9D'])
  expect(['Main Store', 'Warehouse'].map(placeColor)).toEqual(['#F7DC6F', '#E74C3C'])
})
