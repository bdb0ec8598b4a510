import { parse } from 'node:querystring'

/** The parser puts each text together from what lies between the pluses, and all of these pieces stay with it: thirty times its length. */
export const readQuery = (text: string) => parse(text.replaceAll('+', '%20'), '&', '=', { maxKeys: 0 })
