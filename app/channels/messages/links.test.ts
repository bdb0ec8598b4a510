/*
 * Runs one table of user agents through the link builders. Each row gives the handheld link
 * expected for the regular and for the business app, whether an SMS app is assumed, and the
 * character that joins the SMS body to the number.
 */
import { expect, test } from 'vitest'
import { hasMessageApp, smsLink, whatsAppLinks } from './links'

const APP = /^whatsapp:\/\/send\?phone=94771234567&text=a%20%26%20b$/
const CHAT = /^https:\/\/[\w.]+\/send\?phone=94771234567&text=a%20%26%20b$/
/**
 * The chat link must appear twice: plain before `#Intent`, and percent-encoded as the fallback.
 */
const INTENT =
  /^intent:https:.+#Intent;scheme=https;package=com\.whatsapp\.w4b;S\.browser_fallback_url=https%3A.+;end$/

test.each([
  ['Android 14; Mobile', APP, INTENT, true, '?'],
  ['Android 14', APP, INTENT, false, '?'],
  ['iPhone', APP, CHAT, true, '&'],
  ['iPad; Mobile', APP, CHAT, false, '&'],
  ['Opera Mini', CHAT, CHAT, false, '?'],
])('%s hands a text over in its own way', (agent, regular, business, hasSms, joint) => {
  expect(whatsAppLinks('94771234567', 'a & b', agent, false).handheld).toMatch(regular)
  expect(whatsAppLinks('94771234567', 'a & b', agent, true).handheld).toMatch(business)
  expect(whatsAppLinks('', 'a', agent, false).app).toBe('whatsapp://send?text=a')
  expect(hasMessageApp(agent)).toBe(hasSms)
  expect(smsLink('94771234567', 'a b', agent)).toBe(`sms:+94771234567${joint}body=a%20b`)
})
