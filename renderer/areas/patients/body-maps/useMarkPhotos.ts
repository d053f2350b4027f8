/*
 * Holds the pictures chosen for marks until the server has them, then gives each photo id to the
 * caller to pin and reloads. A picture passes from `add` to `send`: it is either answered and
 * pinned at once, or kept by the device and pinned when `velto:file-sent` names it. Entries are
 * told apart by their file object in the list, and by idempotency key in the queue of waiting
 * files.
 */
import { useEffect, useRef, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import {
  discardWaitingFiles,
  listWaitingFiles,
  type NewFile,
  sendOrKeep,
  sendWaitingFiles,
} from '#core/files/waitingFiles';
import { statusOf } from '#core/http/ApiError';
import { type Fields, idOf, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import type { BodyMark } from '../services/bodyMap';
import { markTypeLabel, regionLabel } from '../services/bodyRegions';
import { clinicalPhotosService } from '../services/clinicalPhotosService';
import type { MapEncounter } from './bodyMapDraft';

/** A picture that was chosen for a mark and is not on the server yet. */
export interface MarkPhoto {
  markId: string;
  file: NewFile;
  busy: boolean;
  error: string;
  /** This device keeps it, and sends it by itself, also when the map is closed. */
  isKept?: boolean;
}

interface MarkPhotosOptions {
  patientId: string;
  encounter?: MapEncounter | null;
  onUploaded: (markId: string, photoId: string) => void;
  reload: () => Promise<void>;
}

const OFFLINE = 'You are offline. Photos upload when the connection returns; attach it then.';
const FAILED = 'Failed to upload the photo.';

/** Uploads pictures for marks and pins them there, those that had to wait for the connection too. */
export function useMarkPhotos({ patientId, encounter, onUploaded, reload }: MarkPhotosOptions) {
  const [waiting, setWaiting] = useState<MarkPhoto[]>([]);
  // One refusal at a time: the next file chosen, for whichever mark, replaces or clears it.
  const [refused, setRefused] = useState<{ markId: string; text: string }>();

  // Each change puts a copy in place of the entry, so only the file object stays the same to find
  // it by. After `forget` a late change finds nothing and does nothing.
  const change = ({ file }: MarkPhoto, changes: Partial<MarkPhoto>) =>
    setWaiting(photos => photos.map(each => (each.file === file ? { ...each, ...changes } : each)));
  const forget = ({ file }: MarkPhoto) => setWaiting(photos => photos.filter(each => each.file !== file));

  const pin = async (photo: MarkPhoto, answer: Fields) => {
    forget(photo);
    onUploaded(photo.markId, idOf(answer) || idOf(recordOf(answer)));
    await reload();
  };
  // The listener below is registered once and would otherwise see the list and `pin` of the first
  // render for good. The effect without dependencies refreshes this after every render.
  const latest = useRef({ waiting, pin });
  useEffect(() => {
    latest.current = { waiting, pin };
  });
  useEffect(
    () =>
      listen('velto:file-sent', ({ idempotencyKey, answer }) => {
        const sent = latest.current.waiting.find(({ file }) => file.idempotencyKey === idempotencyKey);
        if (sent) void latest.current.pin(sent, answer);
      }),
    [],
  );

  const send = async (photo: MarkPhoto) => {
    change(photo, { busy: true, error: '' });
    try {
      // A kept photo is already in the device's queue, so the queue is sent instead of the file.
      // Whether it went is read from what is left there.
      if (photo.isKept) {
        await sendWaitingFiles({ force: true });
        const kept = await listWaitingFiles();
        const { idempotencyKey } = photo.file;
        if (kept.some(each => each.idempotencyKey === idempotencyKey)) {
          change(photo, { busy: false, error: OFFLINE });
        } else {
          // Another window may have sent it: it stands among the patient's photos then.
          forget(photo);
          await reload();
        }
        return;
      }
      const answer = await sendOrKeep(photo.file);
      // An upload can outlast renders, hence the current `pin`. Without an answer the entry stays
      // as `isKept`, and the next try goes through the queue.
      if (answer) await latest.current.pin(photo, answer);
      else change(photo, { busy: false, error: OFFLINE, isKept: true });
    } catch (error) {
      // A device without room for it has words of its own.
      change(photo, { busy: false, error: statusOf(error) ? FAILED : apiErrorMessage(error, FAILED) });
    }
  };

  const add = (mark: BodyMark, file: File) => {
    const isImage = file.type.startsWith('image/');
    setRefused(isImage ? undefined : { markId: mark.id, text: 'Choose an image file.' });
    if (!isImage) return;
    const isInVisit = encounter?.type && encounter.id;
    const fields = {
      caption: `${markTypeLabel(mark.type)} — ${regionLabel(mark.regionId)}`,
      bodyRegion: mark.regionId,
      ...(isInVisit && { encounterType: encounter.type!, encounterId: encounter.id! }),
    };
    // The file is built once, so a retry carries the same idempotency key.
    const photo = {
      markId: mark.id,
      file: clinicalPhotosService.toSend(file, patientId, fields),
      busy: true,
      error: '',
    };
    setWaiting(photos => [...photos, photo]);
    void send(photo);
  };
  const drop = (photo: MarkPhoto) => {
    forget(photo);
    // Leaving the list is not enough: a kept file would still be sent from the queue.
    void discardWaitingFiles(({ idempotencyKey }) => idempotencyKey === photo.file.idempotencyKey);
  };

  return {
    add,
    send,
    drop,
    waiting,
    refusal: (markId: string) => (refused?.markId === markId ? refused.text : ''),
  };
}

export type MarkPhotoUploads = ReturnType<typeof useMarkPhotos>;
