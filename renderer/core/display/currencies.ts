/** A currency that a facility can have; amounts are never converted, only written with its symbol. */
export interface Currency {
  code: string;
  name: string;
  symbol: string;
  /** The flag of a region, as an emoji. */
  flag: string;
}

// Code, region of the flag, symbol, name. Symbols written from right to left stand as escapes.
const TABLE = `
USD US $ US Dollar
EUR EU € Euro
GBP GB £ British Pound
JPY JP ¥ Japanese Yen
AUD AU A$ Australian Dollar
CAD CA C$ Canadian Dollar
CHF CH Fr Swiss Franc
CNY CN ¥ Chinese Yuan
INR IN ₹ Indian Rupee
NZD NZ NZ$ New Zealand Dollar
SGD SG S$ Singapore Dollar
HKD HK HK$ Hong Kong Dollar
KRW KR ₩ South Korean Won
MXN MX MX$ Mexican Peso
BRL BR R$ Brazilian Real
ZAR ZA R South African Rand
AED AE \u062f\u002e\u0625 UAE Dirham
SAR SA \ufdfc Saudi Riyal
QAR QA \u0631\u002e\u0642 Qatari Riyal
KWD KW \u062f\u002e\u0643 Kuwaiti Dinar
BHD BH \u002e\u062f\u002e\u0628 Bahraini Dinar
OMR OM \u0631\u002e\u0639\u002e Omani Rial
TRY TR ₺ Turkish Lira
RUB RU ₽ Russian Ruble
SEK SE kr Swedish Krona
NOK NO kr Norwegian Krone
DKK DK kr Danish Krone
PLN PL zł Polish Zloty
THB TH ฿ Thai Baht
IDR ID Rp Indonesian Rupiah
MYR MY RM Malaysian Ringgit
PHP PH ₱ Philippine Peso
VND VN ₫ Vietnamese Dong
EGP EG E£ Egyptian Pound
NGN NG ₦ Nigerian Naira
KES KE KSh Kenyan Shilling
GHS GH GH₵ Ghanaian Cedi
TZS TZ TSh Tanzanian Shilling
UGX UG USh Ugandan Shilling
RWF RW FRw Rwandan Franc
ETB ET Br Ethiopian Birr
XOF SN CFA West African CFA Franc
XAF CM FCFA Central African CFA Franc
MAD MA \u062f\u002e\u0645\u002e Moroccan Dirham
DZD DZ \u062f\u002e\u062c Algerian Dinar
TND TN \u062f\u002e\u062a Tunisian Dinar
PKR PK ₨ Pakistani Rupee
BDT BD ৳ Bangladeshi Taka
LKR LK Rs Sri Lankan Rupee
NPR NP Rs Nepalese Rupee
MMK MM K Myanmar Kyat
CLP CL CL$ Chilean Peso
COP CO CO$ Colombian Peso
PEN PE S/. Peruvian Sol
ARS AR AR$ Argentine Peso
ILS IL ₪ Israeli Shekel
JOD JO \u062f\u002e\u0627 Jordanian Dinar
LBP LB \u0644\u002e\u0644 Lebanese Pound
IQD IQ \u0639\u002e\u062f Iraqi Dinar
CZK CZ Kč Czech Koruna
HUF HU Ft Hungarian Forint
RON RO lei Romanian Leu
BGN BG лв Bulgarian Lev
HRK HR kn Croatian Kuna
UAH UA ₴ Ukrainian Hryvnia
GEL GE ₾ Georgian Lari
TWD TW NT$ Taiwan Dollar
FJD FJ FJ$ Fijian Dollar
PGK PG K Papua New Guinean Kina
WST WS T Samoan Tala
TOP TO T$ Tongan Paʻanga
VUV VU VT Vanuatu Vatu
SBD SB SI$ Solomon Islands Dollar
`;

/** "PG" gives the pair of letters that is drawn as the flag. */
const flagOf = (region: string) =>
  String.fromCodePoint(...[...region].map(letter => 0x1f1e6 + letter.charCodeAt(0) - 65));

/** What every currency picker offers, in this order. */
export const CURRENCY_LIST: readonly Currency[] = TABLE.trim()
  .split('\n')
  .map(line => {
    const [code = '', region = '', symbol = '', ...name] = line.split(' ');
    return { code, symbol, flag: flagOf(region), name: name.join(' ') };
  });

/** For a `Select`: "PGK — Papua New Guinean Kina (K)". */
export const CURRENCY_OPTIONS = CURRENCY_LIST.map(({ code, name, symbol }) => ({
  value: code,
  label: `${code} — ${name} (${symbol})`,
}));

export const CURRENCY_SYMBOLS: Readonly<Record<string, string>> = Object.fromEntries(
  CURRENCY_LIST.map(({ code, symbol }) => [code, symbol]),
);

/** The currency of a country by its two letters, where it has one of its own in the list. */
export const currencyOfCountry = (country: string): string | undefined =>
  country ? CURRENCY_LIST.find(({ flag }) => flag === flagOf(country.toUpperCase()))?.code : undefined;
