/*
 * Keeps a model and print defaults for each label printer in localStorage and fits ZPL to them.
 * Both records are filed under the printer's `key`, and the model sets the speed limit that
 * applies when defaults are saved and read. `applyBarcodePrintOverrides` brings the two together
 * just before printing: it caps the speed, puts the defaults in, and adds a step for Windows
 * printers and one for the `xp_tt426b`.
 */
import { Refusal } from '../../../common/refusal'
import { readRecordSetting, readSetting } from '../../foundation/settingsStore'
import { lsColon } from '../../foundation/slot'
import {
  capSpeed,
  foldRepeatedImageLabels,
  insertSettings,
  replaceSettings,
  type SpeedAndDarkness,
} from '../dispatch/labels/rewriteZpl'
import type { LabelPrinter } from './chosenLabelPrinter'

// What this device knows of each label printer: its model, and the speed and darkness that every label gets there.

const HIGHEST_SPEED = { xp_tt426b: 5, other: 14 }

export type BarcodePrinterProfile = keyof typeof HIGHEST_SPEED

interface BarcodePrintDefaults extends SpeedAndDarkness {
  enabled: boolean
}

const profileKey = ({ key }: LabelPrinter) => lsColon(`barcode_printer_profile:${key}`)
const defaultsKey = ({ key }: LabelPrinter) => lsColon(`barcode_print_defaults:${key}`)

/**
 * `setItem` throws when storage is full or blocked; the setters below pass that on as false.
 */
function store(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text)
    return true
  } catch {
    return false
  }
}

/**
 * With no known model stored, a printer behind the local print service counts as `xp_tt426b`,
 * which has the lower limit.
 */
export function getBarcodePrinterProfile(printer: LabelPrinter): BarcodePrinterProfile {
  const stored = readSetting(profileKey(printer))
  if (stored === 'xp_tt426b' || stored === 'other') return stored
  return printer.transport === 'localService' ? 'xp_tt426b' : 'other'
}

export const setBarcodePrinterProfile = (printer: LabelPrinter, profile: BarcodePrinterProfile) =>
  store(profileKey(printer), profile)

export const getBarcodePrinterMaxSpeed = (printer: LabelPrinter) =>
  HIGHEST_SPEED[getBarcodePrinterProfile(printer)]

/**
 * Null passes, because one of the two values may be left unset; NaN and fractions fail.
 */
const isWithin = (value: number | null, least: number, most: number) =>
  value === null || (Number.isInteger(value) && value >= least && value <= most)

/**
 * At least one value must be set. Speed 6 is sound under a limit of 14 but not under 5.
 */
const isSound = ({ speed, darkness }: SpeedAndDarkness, highestSpeed: number) =>
  (speed ?? darkness) !== null && isWithin(speed, 2, highestSpeed) && isWithin(darkness, 0, 30)

/**
 * `Number(null)` would give 0, which is a valid darkness, so a missing value has to stay null.
 */
const toNumber = (value: unknown) => (value === undefined || value === null ? null : Number(value))

/** A damaged record counts as none, so that it never reaches a printer. */
export function getBarcodePrintDefaults(printer: LabelPrinter): BarcodePrintDefaults {
  const stored = readRecordSetting(defaultsKey(printer))
  const [speed, darkness] = [toNumber(stored.speed), toNumber(stored.darkness)]
  // Checked against the widest limit, not the model's own, so that a speed saved under another
  // model is lowered instead of discarded: a stored 8 becomes 5 on an `xp_tt426b`.
  if (stored.enabled !== true || !isSound({ speed, darkness }, HIGHEST_SPEED.other)) {
    return { enabled: false, speed: null, darkness: null }
  }
  return { enabled: true, speed: speed && Math.min(speed, getBarcodePrinterMaxSpeed(printer)), darkness }
}

/** Throws a `Refusal` for values that the printer cannot take; false when the browser keeps nothing. */
export function setBarcodePrintDefaults(printer: LabelPrinter, given: BarcodePrintDefaults): boolean {
  // Values that are switched off are not checked, since reading them back gives nulls anyway.
  if (given.enabled && !isSound(given, getBarcodePrinterMaxSpeed(printer))) {
    throw new Refusal('Choose a valid speed and darkness for this printer.')
  }
  const { enabled, speed, darkness } = given
  return store(defaultsKey(printer), JSON.stringify({ enabled, speed, darkness }))
}

export const capBarcodePrintSpeed = (zpl: string, printer: LabelPrinter) =>
  getBarcodePrinterProfile(printer) === 'other' ? zpl : capSpeed(zpl, getBarcodePrinterMaxSpeed(printer))

export const isWindowsPrinter = (printer: LabelPrinter) =>
  printer.transport === 'shell' && printer.id.startsWith('windows:')

/** The labels as this printer is to get them. */
export function applyBarcodePrintOverrides(zpl: string, printer: LabelPrinter): string {
  const settings = getBarcodePrintDefaults(printer)
  // The default speed is already held to the model's limit, so putting it in after the cap does
  // not break that limit.
  const replaced = replaceSettings(capBarcodePrintSpeed(zpl, printer), settings)
  const whole = isWindowsPrinter(printer) ? insertSettings(replaced, settings) : replaced
  // Folding comes last, so it works on labels that already carry their final settings.
  return getBarcodePrinterProfile(printer) === 'xp_tt426b' ? foldRepeatedImageLabels(whole) : whole
}
