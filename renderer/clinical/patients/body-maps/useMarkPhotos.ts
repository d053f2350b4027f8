import { useCallback, useEffect, useRef, useState } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import { idOf, recordOf } from '#core/kit/answers';
import { clinicalPhotosService, type PhotoFields } from '../services/clinicalPhotosService';
import type { BodyMark } from '../shared/body-maps/bodyMap';
import { markTypeLabel, regionLabel } from '../shared/body-maps/bodyRegions';
import type { MapEncounter } from './bodyMapDraft';

/** A picture that was chosen for a mark and is not on the server yet. */
export interface WaitingPhoto {
  key: number;
  markId: string;
  file: File;
  fields: PhotoFields;
  error: string;
}

interface MarkPhotosOptions {
  patientId: string;
  encounter?: MapEncounter | null;
  onUploaded: (markId: string, photoId: string) => void;
  reload: () => Promise<void>;
}

const OFFLINE = 'You are offline. Photos upload when the connection returns; attach it then.';
const FAILED = 'Failed to upload the photo.';

/** Uploads pictures for marks; what fails is kept and sent again, at the latest when the connection is back. */
export function useMarkPhotos({ patientId, encounter, onUploaded, reload }: MarkPhotosOptions) {
  const [waiting, setWaiting] = useState<WaitingPhoto[]>([]);
  const [sending, setSending] = useState<readonly number[]>([]);
  const [refused, setRefused] = useState<{ markId: string; text: string }>();
  const lastKey = useRef(0);
  const running = useRef(new Map<number, Promise<boolean>>());
  const latest = useRef({ waiting, onUploaded, reload });
  useEffect(() => {
    latest.current = { waiting, onUploaded, reload };
  });

  const upload = useCallback(
    async (photo: WaitingPhoto): Promise<boolean> => {
      setSending(keys => [...keys, photo.key]);
      try {
        const answer = await clinicalPhotosService.upload(photo.file, patientId, photo.fields);
        setWaiting(photos => photos.filter(each => each.key !== photo.key));
        latest.current.onUploaded(photo.markId, idOf(answer) || idOf(recordOf(answer)));
        await latest.current.reload();
        return true;
      } catch (error) {
        const text = isOfflineError(error) ? OFFLINE : FAILED;
        setWaiting(photos => photos.map(each => (each.key === photo.key ? { ...each, error: text } : each)));
        return false;
      } finally {
        setSending(keys => keys.filter(key => key !== photo.key));
        running.current.delete(photo.key);
      }
    },
    [patientId],
  );
  const send = useCallback(
    (photo: WaitingPhoto): Promise<boolean> => {
      const started = running.current.get(photo.key) ?? upload(photo);
      running.current.set(photo.key, started);
      return started;
    },
    [upload],
  );

  /** True when nothing waits any more. */
  const sendWaiting = useCallback(async () => {
    const results = await Promise.all(latest.current.waiting.map(send));
    return results.every(Boolean);
  }, [send]);

  useEffect(() => {
    window.addEventListener('online', sendWaiting);
    return () => window.removeEventListener('online', sendWaiting);
  }, [sendWaiting]);

  const add = (mark: BodyMark, file: File) => {
    const isImage = file.type.startsWith('image/');
    setRefused(isImage ? undefined : { markId: mark.id, text: 'Choose an image file.' });
    if (!isImage) return;
    lastKey.current += 1;
    const isInVisit = encounter?.type && encounter.id;
    const photo: WaitingPhoto = {
      key: lastKey.current,
      markId: mark.id,
      file,
      fields: {
        caption: `${markTypeLabel(mark.type)} — ${regionLabel(mark.regionId)}`,
        bodyRegion: mark.regionId,
        ...(isInVisit && { encounterType: encounter.type!, encounterId: encounter.id! }),
      },
      error: '',
    };
    setWaiting(photos => [...photos, photo]);
    send(photo);
  };

  return {
    add,
    sendWaiting,
    waiting,
    refusal: (markId: string) => (refused?.markId === markId ? refused.text : ''),
    isSending: (photo: WaitingPhoto) => sending.includes(photo.key),
    drop: (photo: WaitingPhoto) => setWaiting(photos => photos.filter(each => each.key !== photo.key)),
  };
}

export type MarkPhotoUploads = ReturnType<typeof useMarkPhotos>;
