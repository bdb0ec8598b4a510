import { DEFAULT_BUSINESS_TZ } from './time'

// Countries and time zones offered to a new business.

export const DEFAULT_BUSINESS_COUNTRY = 'Sri Lanka'

/** In the order in which they are offered; the first zone of a country is the one proposed for it. */
const ZONES_BY_COUNTRY: [country: string, zones: string[]][] = [
  ['Sri Lanka', ['Asia/Colombo']],
  ['India', ['Asia/Kolkata']],
  ['Bangladesh', ['Asia/Dhaka']],
  ['Pakistan', ['Asia/Karachi']],
  ['United Arab Emirates', ['Asia/Dubai']],
  ['Singapore', ['Asia/Singapore']],
  ['Malaysia', ['Asia/Kuala_Lumpur']],
  ['Thailand', ['Asia/Bangkok']],
  ['Indonesia', ['Asia/Jakarta']],
  ['Philippines', ['Asia/Manila']],
  ['Hong Kong', ['Asia/Hong_Kong']],
  ['China', ['Asia/Shanghai']],
  ['Japan', ['Asia/Tokyo']],
  ['South Korea', ['Asia/Seoul']],
  ['Australia', ['Australia/Sydney', 'Australia/Melbourne']],
  ['New Zealand', ['Pacific/Auckland']],
  ['United Kingdom', ['Europe/London']],
  ['France', ['Europe/Paris']],
  ['Germany', ['Europe/Berlin']],
  ['United States', ['America/New_York', 'America/Chicago', 'America/Los_Angeles']],
  ['Canada', ['America/Toronto']],
  ['Kenya', ['Africa/Nairobi']],
  ['South Africa', ['Africa/Johannesburg']],
]

export const SUPPORTED_COUNTRIES = ZONES_BY_COUNTRY.map(([country]) => country)
export const SUPPORTED_TIME_ZONES = [...ZONES_BY_COUNTRY.flatMap(([, zones]) => zones), 'UTC']

const TIME_ZONE_COUNTRIES: Record<string, string> = {
  ...Object.fromEntries(ZONES_BY_COUNTRY.flatMap(([country, zones]) => zones.map(zone => [zone, country]))),
  // The older name, which some devices still report.
  'Asia/Calcutta': 'India',
}

const COUNTRY_TIME_ZONES: Record<string, string> = {
  ...Object.fromEntries(ZONES_BY_COUNTRY.map(([country, [zone]]) => [country, zone])),
  UAE: 'Asia/Dubai',
  UK: 'Europe/London',
  USA: 'America/New_York',
}

const CURRENCIES: Record<string, string> = {
  India: 'INR',
  'United States': 'USD',
  'United Kingdom': 'GBP',
}

export function timeZoneForCountry(country: string): string {
  return COUNTRY_TIME_ZONES[country.trim()] ?? DEFAULT_BUSINESS_TZ
}

function countryForTimeZone(zone: string): string {
  return TIME_ZONE_COUNTRIES[zone.trim()] ?? DEFAULT_BUSINESS_COUNTRY
}

/** What the first form of a new business proposes on this device. */
export function detectLocaleDefaults(): { country: string; timezone: string; currency: string } {
  const timezone = new Intl.DateTimeFormat().resolvedOptions().timeZone?.trim() || DEFAULT_BUSINESS_TZ
  const country = countryForTimeZone(timezone)
  return { country, timezone, currency: CURRENCIES[country] ?? 'LKR' }
}
