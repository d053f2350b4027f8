import { liveQuery } from 'dexie';
import { useEffect, useState } from 'react';
import { listWaitingFiles, type WaitingFile } from './waitingFiles';

/** The files of one purpose that wait on this device for a patient, also when another window adds or sends one. */
export function useWaitingFiles(purpose: string, patientId: string): readonly WaitingFile[] {
  const [files, setFiles] = useState<readonly WaitingFile[]>([]);
  useEffect(() => {
    const watched = liveQuery(listWaitingFiles).subscribe({ next: setFiles, error: () => setFiles([]) });
    return () => watched.unsubscribe();
  }, []);
  return files.filter(file => file.collection === purpose && file.patientId === patientId);
}
