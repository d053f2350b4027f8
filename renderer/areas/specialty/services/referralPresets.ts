/** With what the clinics begin a referral for a known reason. */
export const CLINIC_REFERRALS = {
  familySupport: {
    mode: 'outside',
    outsideSearch: 'Family Support',
    priority: 'urgent',
    reasonShort: 'Gender-based violence identified',
    reasonForReferral:
      'GBV identified at the sexual health clinic. Referred to the Family Support Centre for PEP, trauma care and legal support.',
  },
  obgyn: {
    mode: 'internal',
    departmentTemplates: ['GYNECOLOGY', 'OBSTETRICS'],
    priority: 'routine',
    reasonShort: 'Persistent symptoms after treatment',
    reasonForReferral:
      'Inflammation persisting after a full course of syndromic treatment and a repeat per-vaginal check. Please review.',
  },
  emergency: {
    mode: 'internal',
    departmentTemplates: ['EMERGENCY'],
    priority: 'urgent',
    reasonShort: 'Complication needing urgent review',
    reasonForReferral: '',
  },
  hivCare: {
    mode: 'internal',
    departmentTemplates: ['HIV_CARE'],
    priority: 'urgent',
    reasonShort: 'HIV positive: start ART',
    reasonForReferral: 'Confirmed HIV positive. Please start ART.',
  },
  dayCare: {
    mode: 'internal',
    departmentTemplates: ['HIV_CARE'],
    priority: 'routine',
    reasonShort: 'HIV result indeterminate twice',
    reasonForReferral:
      'HIV result indeterminate on two occasions two weeks apart. Referred to the Day Care Centre.',
  },
  infantPcr: {
    mode: 'internal',
    departmentTemplates: ['HIV_CARE'],
    priority: 'urgent',
    reasonShort: 'Exposed infant: needs an HIV PCR',
    reasonForReferral:
      'HIV antibodies found before 18 months of age, which may be the mother’s. Please take a PCR.',
  },
  other: { mode: 'internal', priority: 'routine', reasonShort: '', reasonForReferral: '' },
} as const;

/** Where the hospital has no ART clinic of its own. */
export const artSite = (siteName = '') =>
  ({
    mode: 'outside',
    outsideSearch: siteName,
    priority: 'urgent',
    reasonShort: 'HIV positive: start ART',
    reasonForReferral:
      'Confirmed HIV positive on the national algorithm. Please start ART and send back the reply slip.',
  }) as const;
