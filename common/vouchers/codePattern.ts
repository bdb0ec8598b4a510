export const VOUCHER_CODE_PATTERN = /GV(?:-[A-Z0-9]{4}){3}/i

const EVERY_CODE = new RegExp(VOUCHER_CODE_PATTERN, 'gi')

/** For whoever need not pay with it: a code is as good as cash. */
export const maskVoucherCodes = (text: string) =>
  text.replace(EVERY_CODE, code => `GV-XXXX-XXXX-${code.slice(-4)}`)
