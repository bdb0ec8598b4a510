/*
 * Turns a value into indented JSON and hands it to `saveFile`.
 */
import { saveFile } from '../../documents/files'

export const toJson = (value: unknown) => JSON.stringify(value, null, 2)

export const saveJson = (value: unknown, fileName: string) =>
  saveFile(new Blob([toJson(value)], { type: 'application/json' }), fileName)
