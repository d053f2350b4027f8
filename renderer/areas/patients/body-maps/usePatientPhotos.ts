/*
 * Loads a patient's clinical photos and the signed addresses of their storage keys in one go, so
 * that list and addresses are replaced together.
 */
import { useMemo } from 'react';
import { storageService } from '#core/files/storageService';
import { useLoaded } from '#ui/data/useLoaded';
import { type ClinicalPhoto, clinicalPhotosService } from '../services/clinicalPhotosService';

/**
 * Shared by all renders without data: a new empty array each time would make `byId` be rebuilt.
 */
const none: ClinicalPhoto[] = [];

/** A patient's clinical photos with the addresses that show them. */
export function usePatientPhotos(patientId: string, enabled = true) {
  const loaded = useLoaded({
    choice: [patientId],
    when: enabled && patientId !== '',
    changes: ['clinicalPhotos'],
    load: async signal => {
      const photos = await clinicalPhotosService.list(patientId, {}, signal);
      const addresses = await storageService.getSignedUrls(photos.map(photo => photo.key).filter(Boolean));
      return { photos, addresses };
    },
  });
  // Until the first load is done this is empty; `loaded` tells that apart from a patient without
  // photos.
  const photos = loaded.data?.photos ?? none;
  const byId = useMemo(() => new Map(photos.map(photo => [photo.id, photo])), [photos]);
  return {
    photos,
    byId,
    urlFor: (photo: ClinicalPhoto): string | null =>
      (photo.key && loaded.data?.addresses[photo.key]) || photo.url || null,
    loading: loaded.loading,
    loaded: loaded.data !== undefined,
    reload: loaded.reload,
    /** For `Loaded`: what failed, and what may be out of date. */
    state: loaded,
  };
}

export type PatientPhotos = ReturnType<typeof usePatientPhotos>;
