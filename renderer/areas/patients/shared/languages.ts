import { capital } from '#core/kit/words';
/** A language as the patient record names it. */
export interface Language {
  code: string;
  name: string;
}

/** The languages of the Pacific first, since most patients speak one; the rest by name. */
const LIST = `
  en English, sm Samoan, tkl Tokelauan, tvl Tuvaluan, ton Tongan, fij Fijian, haw Hawaiian, mi Māori,
  ty Tahitian, niu Niuean, bis Bislama, pau Palauan, cha Chamorro, mah Marshallese,
  gil Kiribati (Gilbertese), nau Nauruan, rar Cook Islands Māori, pis Pijin (Solomon Islands),
  tpi Tok Pisin, hmo Hiri Motu,
  af Afrikaans, sq Albanian, am Amharic, ar Arabic, hy Armenian, az Azerbaijani, eu Basque,
  be Belarusian, bn Bengali, bs Bosnian, bg Bulgarian, my Burmese, ca Catalan, ceb Cebuano,
  ny Chichewa (Nyanja), zh Chinese (Mandarin), yue Chinese (Cantonese), hr Croatian, cs Czech,
  da Danish, nl Dutch, dz Dzongkha, eo Esperanto, et Estonian, ee Ewe, fo Faroese, fi Finnish,
  fr French, ff Fula, gl Galician, ka Georgian, de German, el Greek, gu Gujarati, ht Haitian Creole,
  ha Hausa, he Hebrew, hi Hindi, hu Hungarian, is Icelandic, ig Igbo, ilo Ilocano, id Indonesian,
  ga Irish, it Italian, ja Japanese, jv Javanese, kn Kannada, kk Kazakh, km Khmer, rw Kinyarwanda,
  ko Korean, ku Kurdish, ky Kyrgyz, lo Lao, la Latin, lv Latvian, lt Lithuanian, lg Luganda,
  lb Luxembourgish, mk Macedonian, mg Malagasy, ms Malay, ml Malayalam, mt Maltese, mr Marathi,
  mn Mongolian, ne Nepali, no Norwegian, or Odia (Oriya), ps Pashto, fa Persian (Farsi), pl Polish,
  pt Portuguese, pa Punjabi, ro Romanian, ru Russian, gd Scottish Gaelic, sr Serbian, st Sesotho,
  sn Shona, sd Sindhi, si Sinhala, sk Slovak, sl Slovenian, so Somali, es Spanish, su Sundanese,
  sw Swahili, sv Swedish, tg Tajik, tam Tamil, tt Tatar, te Telugu, th Thai, bo Tibetan, ti Tigrinya,
  tl Tagalog / Filipino, tr Turkish, tk Turkmen, uk Ukrainian, ur Urdu, ug Uyghur, uz Uzbek,
  vi Vietnamese, cy Welsh, xh Xhosa, yi Yiddish, yo Yoruba, zu Zulu`;

export const LANGUAGES: readonly Language[] = LIST.split(',').map(entry => {
  const text = entry.trim();
  const blank = text.indexOf(' ');
  return { code: text.slice(0, blank), name: text.slice(blank + 1) };
});

/** What people may type for a language: its code, its name, or the name without what stands in brackets. */
const BY_WORD = new Map<string, string>();
for (const { name } of LANGUAGES) BY_WORD.set(name.toLowerCase(), name);
for (const { name } of LANGUAGES) {
  const plain = name.split('(')[0]!.trim().toLowerCase();
  if (!BY_WORD.has(plain)) BY_WORD.set(plain, name);
}
const BY_CODE = new Map(LANGUAGES.map(({ code, name }) => [code, name]));

/** The name of a language given by code or name; "--" when none is given. */
export function languageLabel(value: unknown): string {
  const text = typeof value === 'string' ? value.trim() : '';
  if (!text) return '--';
  const word = text.toLowerCase();
  return BY_CODE.get(word) ?? BY_WORD.get(word) ?? capital(text);
}
