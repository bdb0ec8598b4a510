import { isBlank, plainText } from './cleanText'

/** For an address that may be left empty. */
export const emailFault = (typed: string) =>
  !isBlank(typed) && !/^[^\s@]+@[^\s@]+$/.test(plainText(typed)) && 'Enter an address like name@example.com'
