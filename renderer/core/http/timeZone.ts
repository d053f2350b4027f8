/** Names that some platforms still report, and the ones that servers know. */
export const LEGACY_TIME_ZONES: Readonly<Record<string, string>> = {
  'Asia/Calcutta': 'Asia/Kolkata',
  'Asia/Saigon': 'Asia/Ho_Chi_Minh',
  'Pacific/Ponape': 'Pacific/Pohnpei',
  'Asia/Katmandu': 'Asia/Kathmandu',
  'Asia/Rangoon': 'Asia/Yangon',
  'Pacific/Truk': 'Pacific/Chuuk',
};

/** The time zone of this device, or undefined when the platform cannot tell. */
export function getBrowserTz(): string | undefined {
  try {
    const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;
    return LEGACY_TIME_ZONES[zone] ?? zone;
  } catch {
    return undefined;
  }
}
