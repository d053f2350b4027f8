import { useSyncExternalStore } from 'react';
import { listen } from '#core/events/windowEvents';
import {
  type FacilityFeatures,
  type FeatureState,
  fetchFacilityFeatures,
  getFacilityType,
  getStoredFacilityFeatures,
  isBirthManagementEnabled,
} from '#core/session/sessionStore';

export type { FacilityFeatures, FeatureState } from '#core/session/sessionStore';

/** The features that decide: none for a facility that is not under feature control. */
function inForce(): FacilityFeatures | undefined {
  const stored = getStoredFacilityFeatures();
  return stored?.features && !stored.legacy ? stored : undefined;
}

function isInState(feature: string, states: FeatureState[], fallback: boolean): boolean {
  const features = inForce()?.features;
  if (!features) return fallback;
  const state = Object.hasOwn(features, feature) ? features[feature] : undefined;
  return state !== undefined && states.includes(state);
}

/** Whether a module may be seen; `fallback` answers where the facility has no feature record. */
export const isFeatureVisible = (feature: string, fallback = true): boolean =>
  isInState(feature, ['enabled', 'read_only'], fallback);

/** Whether new work may be entered in a module. */
export const isFeatureEnabled = (feature: string, fallback = true): boolean =>
  isInState(feature, ['enabled'], fallback);

export const isFeatureReadOnly = (feature: string): boolean => isInState(feature, ['read_only'], false);

/** Where the facility's features say nothing of it, only a clinic that delivers no babies has no wards. */
export const hasWards = (): boolean =>
  isFeatureVisible('ipd', getFacilityType()?.toLowerCase() !== 'clinic' || isBirthManagementEnabled());

export interface FacilityLevelInfo {
  levelLabel: string;
  levelCode: string;
  schemeName: string;
  provisional: boolean;
}

export function getFacilityLevelInfo(): FacilityLevelInfo | undefined {
  const features = inForce();
  if (!features) return undefined;
  const { levelLabel = '', levelCode = '', schemeName = '', provisional } = features;
  return { levelLabel, levelCode, schemeName, provisional: Boolean(provisional) };
}

let otherChanges = 0;
listen('velto:features-changed', features => {
  if (!features) otherChanges += 1;
});
const onFeaturesChanged = (changed: () => void) => listen('velto:features-changed', changed);

/**
 * The stored features, drawing the screen anew when they have changed, and whenever "velto:features-changed" comes without
 * them: others raise it for what they know besides. Mostly the server only says once more what is known.
 */
export function useFacilityFeatures(): FacilityFeatures | undefined {
  useSyncExternalStore(onFeaturesChanged, () => otherChanges);
  return useSyncExternalStore(onFeaturesChanged, getStoredFacilityFeatures);
}

const REFRESH_AFTER_MS = 300_000;
const REFRESH_EVERY_MS = 900_000;

let lastStart = 0;
let refreshing: Promise<FacilityFeatures | undefined> | undefined;

/** Asks the server again; whoever asks meanwhile shares the answer. */
export function refreshFacilityFeatures(): Promise<FacilityFeatures | undefined> {
  if (refreshing) return refreshing;
  lastStart = Date.now();
  refreshing = fetchFacilityFeatures().finally(() => {
    refreshing = undefined;
  });
  return refreshing;
}

const refresh = () => void refreshFacilityFeatures().catch(() => {});

listen('velto:features-version', ({ version }) => {
  const stored = getStoredFacilityFeatures();
  if (!stored || String(stored.featuresVersion ?? '') !== String(version ?? '')) refresh();
});
listen('velto:feature-denied', refresh);

if (typeof window !== 'undefined') {
  window.addEventListener('focus', () => {
    if (Date.now() - lastStart > REFRESH_AFTER_MS) refresh();
  });
  setInterval(refresh, REFRESH_EVERY_MS);
}
