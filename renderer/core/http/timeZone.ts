/** Names that some platforms still report, and the ones that servers know. */
export const LEGACY_TIME_ZONES: Readonly<Record<string, string>> = {
  'Asia/Calcutta': 'Asia/Kolkata',
  'Asia/Saigon': 'Asia/Ho_Chi_Minh',
  'Pacific/Ponape': 'Pacific/Pohnpei',
  'Asia/Katmandu': 'Asia/Kathmandu',
  'Asia/Rangoon': 'Asia/Yangon',
  'Pacific/Truk': 'Pacific/Chuuk',
};

let known: { zone: string | undefined; at: number } | undefined;

/** The time zone of this device, or undefined when the platform cannot tell. */
export function getBrowserTz(): string | undefined {
  // Asking the platform takes longer than all else that a call prepares, and people seldom travel.
  if (known && performance.now() - known.at < 60_000) return known.zone;
  let zone: string | undefined;
  try {
    zone = Intl.DateTimeFormat().resolvedOptions().timeZone;
  } catch {
    // Some platforms have no time zone data.
  }
  known = { zone: zone && (LEGACY_TIME_ZONES[zone] ?? zone), at: performance.now() };
  return known.zone;
}
