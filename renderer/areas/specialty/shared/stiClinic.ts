import type { ReferralStartPreset } from '#areas/referrals/shared/CreateReferralButton';
import { vocabulary } from '#ui/badges/vocabulary';
import { artSite, CLINIC_REFERRALS } from '../services/referralPresets';

/** How an episode ends. */
export const STI_EPISODE_OUTCOMES = vocabulary({
  resolved_discharged: ['Resolved and discharged'],
  referred_out: ['Referred out'],
  lost_to_follow_up: ['Lost to follow-up'],
  transferred: ['Transferred'],
  died: ['Died'],
});

/** How much an episode's present stage asks for: a code of the risk levels. */
export const STI_STAGE_RISK: Readonly<Record<string, 'low' | 'moderate' | 'high'>> = {
  registered: 'low',
  education: 'low',
  assessed: 'low',
  interview: 'moderate',
  awaiting_results: 'moderate',
  treated: 'high',
  review: 'moderate',
  reviewed: 'high',
};

/** What each test of the clinic is called in a laboratory's catalogue. */
export const STI_LAB_TEST_CODES: Readonly<Record<string, string>> = {
  gram_stain: 'STI_GRAM_STAIN',
  gc_culture: 'STI_GC_CULTURE',
  darkfield: 'STI_DARKFIELD',
  donovanosis: 'STI_DONOVANOSIS',
  wet_mount: 'STI_WET_MOUNT',
  whiff: 'STI_WHIFF',
  tpha: 'TPHA',
  vdrl: 'VDRL',
  duo_rapid: 'STI_HIV_SYPH_DUO',
  hiv_final: 'HIV',
};

/** Laboratories with codes of their own are found by the names of their tests. */
export const STI_LAB_TEST_PATTERNS: Readonly<Record<string, RegExp>> = {
  gram_stain: /gram\s*-?\s*stain/i,
  gc_culture: /(?:\bgc\b|gonor|neisseria).*cultur|cultur.*(?:\bgc\b|gonor|neisseria)/i,
  darkfield: /dark\s*-?\s*field/i,
  donovanosis: /donovan/i,
  wet_mount: /wet\s*(?:mount|prep)/i,
  whiff: /whiff|\bkoh\b/i,
  tpha: /\btpha\b|\btppa\b|treponema pallidum ha?emagglut/i,
  vdrl: /\bvdrl\b|\brpr\b/i,
  duo_rapid: /\bduo\b|hiv\s*\/?\s*(?:and|&|\/)?\s*syphilis|syphilis\s*\/?\s*(?:and|&|\/)?\s*hiv/i,
  hiv_final: /\bhiv\b/i,
};

interface CatalogueTest {
  code?: string;
  name?: string;
}

/** A kit that also looks for syphilis is no final HIV test, whatever its code. */
const isCombinedKit = ({ code = '', name = '' }: CatalogueTest) =>
  /SYPH|DUO/i.test(code) || STI_LAB_TEST_PATTERNS.duo_rapid!.test(name);

/** How much virus there is, or what it resists, is asked of those whose infection is confirmed. */
const isOfKnownInfection = ({ code = '', name = '' }: CatalogueTest) =>
  /viral\s*load|\b(?:vl|pcr|rna|dna|cd4|resist\w*|genotyp\w*)\b/i.test(
    `${code.replaceAll('_', ' ')} ${name}`,
  );

function scoreOf(key: string, test: CatalogueTest): number {
  if (key === 'hiv_final' && (isCombinedKit(test) || isOfKnownInfection(test))) return 0;
  const code = (test.code ?? '').toUpperCase();
  const wanted = STI_LAB_TEST_CODES[key];
  if (wanted && code === wanted) return 3;
  if (wanted && code.startsWith(`${wanted}_`)) return 2;
  return STI_LAB_TEST_PATTERNS[key]?.test(test.name ?? '') ? 1 : 0;
}

/** The catalogue's tests that can serve for one of the clinic's, the best first. */
export function matchStiLabTests<Test extends CatalogueTest>(
  key: string,
  catalogue: readonly Test[] = [],
): Test[] {
  if (!Object.hasOwn(STI_LAB_TEST_CODES, key)) return [];
  return catalogue
    .map(test => ({ test, score: scoreOf(key, test) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ test }) => test);
}

/** With what the clinics begin a referral for a known reason. */
export const STI_REFERRAL_PRESETS = {
  ...(CLINIC_REFERRALS satisfies Record<string, ReferralStartPreset>),
  artSite: (siteName = ''): ReferralStartPreset => artSite(siteName),
};
