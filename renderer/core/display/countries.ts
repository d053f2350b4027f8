const names = new Intl.DisplayNames('en', { type: 'region' });

/** "WS" as "Samoa". */
export const countryName = (code: string): string => names.of(code) ?? code;
