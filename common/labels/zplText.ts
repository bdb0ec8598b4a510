import { getPrintProtocol, type ProtocolFields } from './printProtocols'

/** How a ZPL printer is told to read text. The first stands in for an unknown one. */
const ZPL_TEXT_MODES = [
  { id: 'latin', label: 'English / Latin', charset: '^CI0\n', needsFontFile: false },
  { id: 'utf8', label: 'UTF-8 (Font 0)', charset: '^CI28\n', needsFontFile: false },
  { id: 'unicode_font', label: 'UTF-8 + Unicode font', charset: '^CI28\n', needsFontFile: true },
] as const

export const DEFAULT_FONT_FILE = 'E:ARIUNI.FNT'

export const ZPL_FONT_FILE_PRESETS = [
  { value: DEFAULT_FONT_FILE, label: 'Arial Unicode (E:ARIUNI.FNT)' },
  { value: 'E:TT0003M_.TTF', label: 'Zebra TrueType (E:TT0003M_.TTF)' },
  { value: 'E:NOTOSANS.TTF', label: 'Noto Sans (E:NOTOSANS.TTF)' },
  { value: 'R:ARIUNI.FNT', label: 'Arial Unicode RAM (R:ARIUNI.FNT)' },
  { value: 'custom', label: 'Custom path…' },
] as const

interface FontFields extends ProtocolFields {
  zpl_font_file_preset?: string | null
  zpl_font_file?: string | null
  zpl_font_letter?: string | null
}

function getTextMode(template: FontFields) {
  const wanted = getPrintProtocol(template).zplTextMode ?? template.zpl_text_mode
  return ZPL_TEXT_MODES.find(({ id }) => id === wanted) ?? ZPL_TEXT_MODES[0]
}

/** The path stands inside a command: anything else in its place could be a command itself. */
export const isFontFilePath = (path: string) => /^[a-z]:[\w-]+\.\w+$/i.test(path)

function getFontFilePath({ zpl_font_file_preset: preset, zpl_font_file }: FontFields): string {
  const path = String((preset && preset !== 'custom' ? preset : zpl_font_file) ?? '').trim()
  return isFontFilePath(path) ? path : DEFAULT_FONT_FILE
}

/** What every label begins with, so that its text is read rightly. */
export function buildZplTextHeader(template: FontFields): string {
  const { charset, needsFontFile } = getTextMode(template)
  if (!needsFontFile) return charset
  const letter = /^\s*([a-z\d])/i.exec(template.zpl_font_letter ?? '')?.[1] ?? 'Z'
  return `${charset}^CW${letter},${getFontFilePath(template)}\n`
}

/** Height and width are dots. */
export function buildZplFontCommand(template: FontFields, rotation: string, height: number, width: number) {
  const size = [rotation || 'N', ...[height, width].map(dots => Math.max(8, Math.round(dots) || 0))].join(',')
  const usesFile = getPrintProtocol(template).isZpl && getTextMode(template).needsFontFile
  return usesFile ? `^A@${size},${getFontFilePath(template)}` : `^A0${size}`
}

/** A name that shows what the template's printer language can print. */
export function getSampleProductName(template: ProtocolFields): string {
  const { id } = getPrintProtocol(template)
  if (id === 'zpl_latin') return 'Product Name'
  return id === 'zpl_image' ? 'Hair Clip' : 'හෙයාර් ක්ලිප්'
}
