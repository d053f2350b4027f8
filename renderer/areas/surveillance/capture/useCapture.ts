/*
 * Connects the capture window to the surveillance API: it loads facilities and captures, sends a
 * new capture and holds the step of the window. Answers pass through the readers of captureRules
 * and gpCapture before a component sees them. The hooks add the country of the geo scope to what
 * identifies a load.
 */
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type GpCapture, gpCaptureOf } from '../services/gpCapture';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { isoDateFromToday } from '../services/surveillanceDays';
import { useGeoScope } from '../shared/useGeoScope';
import {
  type CaptureForm,
  captureBody,
  type FacilityOption,
  optionsOfActivity,
  optionsOfLookup,
} from './captureRules';

/**
 * The activity of today is asked only where the lookup lists no facility. A failed lookup rejects,
 * while a failed activity request gives an empty list.
 */
async function loadCaptureFacilities(signal: AbortSignal): Promise<FacilityOption[]> {
  const found = optionsOfLookup(await surveillanceApiClient.getFacilityLookup({}, { signal }));
  if (found.length > 0) return found;
  const active = { date: isoDateFromToday(), limit: 100 };
  return surveillanceApiClient.getFacilityActivity(active, { signal }).then(optionsOfActivity, () => []);
}

export function useCaptureFacilities() {
  const { countryCode } = useGeoScope();
  return useLoaded({ choice: [countryCode], load: loadCaptureFacilities });
}

/**
 * Both ends of the range are the same day, so one day is asked for, with 100 captures at most.
 */
export async function capturesOf(day: string, facilityId = '', signal?: AbortSignal): Promise<GpCapture[]> {
  const query = { from: day, to: day, facilityId, limit: 100 };
  const answer = await surveillanceApiClient.getGpHistory(query, {
    signal,
    // Repeats the query's own conditions on a single capture: the day must be equal, and the
    // facility too unless none was given.
    fits: capture =>
      asText(capture.eventDate) === day && (!facilityId || asText(capture.facilityId) === facilityId),
  });
  return gpCaptureOf.list(answer);
}

/** The captures of one day, of all facilities or of one; also those that wait on this device. */
export function useCaptures(day: string, facilityId = '', when = true) {
  const { countryCode } = useGeoScope();
  return useLoaded({
    choice: [countryCode, day, facilityId],
    when: when && day !== '',
    changes: ['surveillance-gp-captures'],
    load: signal => capturesOf(day, facilityId, signal),
  });
}

export const submitGpCapture = (form: CaptureForm, facilities: readonly FacilityOption[]) =>
  surveillanceApiClient.createGpQuickCapture(captureBody(form, facilities));

/** Which part of the window is shown. */
export type CaptureView =
  { step: 'list' } | { step: 'form' } | { step: 'done'; form: CaptureForm; waits: boolean };

export const useCaptureView = () => useState<CaptureView>({ step: 'list' });
