/*
 * Collects the pages of a paper form from a file chooser, a drop or the camera, sends them to the
 * server in the order shown, and passes the draft that comes back to the caller. Each of the three
 * sources goes through add, which lets addPages decide what is kept and which problem is shown.
 * Thumbnails are object URLs that live as long as their file is in the list. On success they are
 * handed over before the caller is told, because closing the dialog would otherwise free addresses
 * that the caller still shows.
 */
import { Button } from '@mantine/core';
import { IconCamera, IconFiles } from '@tabler/icons-react';
import { type DragEvent, useEffect, useRef, useState } from 'react';
import { counted } from '#core/display/counts';
import { movedTo } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { CameraDialog } from '#ui/files/CameraDialog';
import type { ImportedPage } from '../editor/FormEditor';
import { RowButtons } from '../editor/settings/ChoiceListEditor';
import type { ImportedForm } from '../services/formBuilderApi';
import { useCustomFormsApi } from '../shared/customFormsApi';
import { addPages, kindOf, PAPER_FORM_TYPES } from './importRules';
import './paper-import.css';

/**
 * The caller decides when the dialog goes away: after a successful import only onImported is
 * called, not onClose.
 */
interface PaperFormImportDialogProps {
  onClose: () => void;
  /** Gets the draft, and the pages; their addresses are the caller's to free by then. */
  onImported: (result: ImportedForm, pages: readonly ImportedPage[]) => void;
}

/** The addresses under which the browser shows the chosen files; each is freed with its file. */
function useThumbnails(files: readonly File[]) {
  // Keyed by the File object itself, so a file that stands in the list twice shares one address.
  const urls = useRef(new Map<File, string>());
  // A ref rather than state, because the unmount cleanup below is made once and has to read the
  // value as it is at that later moment.
  const isHanded = useRef(false);
  // Runs during render so that urlOf already has an address for a file in the same render that
  // first shows it. The has check keeps later renders from making a second address for it.
  for (const file of files) {
    const kind = kindOf(file)?.kind;
    // HEIC, Word and text files get no address; the list shows their icon text instead of a
    // picture.
    if ((kind === 'image' || kind === 'pdf') && !urls.current.has(file))
      urls.current.set(file, URL.createObjectURL(file));
  }
  // Runs after the render that dropped a file, when no img uses its address any more. A file that
  // was listed twice and removed once is still in files, so its address stays.
  useEffect(() => {
    for (const [file, url] of urls.current)
      if (!files.includes(file)) {
        URL.revokeObjectURL(url);
        urls.current.delete(file);
      }
  }, [files]);
  // The empty dependency list makes this cleanup belong to the unmounting of the dialog, not to a
  // change of files. It frees whatever is left, unless the pages were handed over.
  useEffect(
    () => () => {
      if (!isHanded.current) for (const url of urls.current.values()) URL.revokeObjectURL(url);
    },
    [],
  );
  return {
    urlOf: (file: File) => urls.current.get(file),
    /** Whoever gets the pages frees them. */
    handOver: () => {
      isHanded.current = true;
    },
  };
}

/** Hands a blank paper form to the server, which answers with a draft of its questions. */
export function PaperFormImportDialog({ onClose, onImported }: PaperFormImportDialogProps) {
  const api = useCustomFormsApi();
  const [files, setFiles] = useState<readonly File[]>([]);
  const [problem, setProblem] = useState('');
  const [isFilming, setFilming] = useState(false);
  const [isOver, setOver] = useState(false);
  const chooser = useRef<HTMLInputElement>(null);
  const { urlOf, handOver } = useThumbnails(files);

  const add = (added: Iterable<File>) => {
    // Copies the input at once, which matters for the chooser: its file list is emptied right
    // after this call. When nothing is refused the problem is '', so an earlier message
    // disappears.
    const next = addPages(files, [...added]);
    setFiles(next.pages);
    setProblem(next.problem);
  };
  // Gives each photo a name of its own from its place and the time: with two pages listed, the
  // next is page-3-, the milliseconds and .jpg. It then passes the same checks as a chosen file.
  const photographed = (photo: File) =>
    add([new File([photo], `page-${files.length + 1}-${Date.now()}.jpg`, { type: 'image/jpeg' })]);
  const drop = (event: DragEvent) => {
    // Without this the browser would open the dropped file in place of the app.
    event.preventDefault();
    setOver(false);
    add(event.dataTransfer.files);
  };
  const read = useAction(() => api.importScan(files), {
    done: false,
    onDone: result => {
      // Must come before onImported: the caller may unmount the dialog there, and the cleanup
      // would then revoke the addresses it has just been given.
      handOver();
      onImported(
        result,
        files.map(file => ({ name: file.name, kind: kindOf(file)?.kind ?? '', url: urlOf(file) })),
      );
    },
  });
  return (
    <Dialog
      title="Import a paper form"
      size={680}
      onClose={onClose}
      busy={read.busy}
      unsaved={files.length > 0}
      foot={leave => (
        <>
          <p className="pi-blank">
            Use a <b>blank</b> form. Pages are sent to Google's Gemini service to be read (or read on the
            Velto server if that is not available); answers written on a filled-in copy are not imported.
          </p>
          <Button variant="default" disabled={read.busy} onClick={leave}>
            Cancel
          </Button>
          <Button disabled={files.length === 0 || read.busy} onClick={() => void read.run()}>
            {read.busy
              ? 'Reading the form… (up to a minute)'
              : `Read the form${files.length > 0 ? ` (${counted(files.length, 'file')})` : ''}`}
          </Button>
        </>
      )}
    >
      <p>
        Add photos or scans of the form's pages (in order), a PDF, or a Word document. Velto reads the
        questions and opens them as a draft for you to check and edit.{' '}
        <b>Nothing is saved until you save it.</b>
      </p>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it do the same */}
      <div
        className="pi-drop"
        data-over={isOver || undefined}
        onDragOver={event => {
          // An element accepts a drop only if its dragover is cancelled; without this line onDrop
          // would not fire.
          event.preventDefault();
          setOver(true);
        }}
        onDragLeave={() => setOver(false)}
        onDrop={drop}
      >
        Drop files here, or
        <Button
          variant="default"
          size="xs"
          leftSection={<IconFiles size={15} />}
          onClick={() => chooser.current?.click()}
        >
          Choose files…
        </Button>
        <Button
          variant="default"
          size="xs"
          leftSection={<IconCamera size={15} />}
          onClick={() => setFilming(true)}
        >
          Take photos
        </Button>
        <input
          ref={chooser}
          type="file"
          hidden
          multiple
          accept={PAPER_FORM_TYPES}
          aria-label="Form pages"
          onChange={event => {
            add(event.currentTarget.files ?? []);
            // The same file can be chosen again.
            event.currentTarget.value = '';
          }}
        />
      </div>
      {problem && (
        <p role="alert" className="pi-problem">
          {problem}
        </p>
      )}
      <ActionError of={read} />
      {files.length > 0 && (
        <>
          <h3>Pages to read</h3>
          <ol className="pi-pages">
            {files.map((file, place) => {
              const kind = kindOf(file);
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: the same file may stand there twice
                <li key={place}>
                  {kind?.kind === 'image' ? (
                    <img src={urlOf(file)} alt={`Page ${place + 1}`} />
                  ) : (
                    <span className="pi-icon">{kind?.icon}</span>
                  )}
                  <span>
                    {file.name}
                    <small>{kind?.label}</small>
                  </span>
                  <RowButtons
                    place={place}
                    count={files.length}
                    what={file.name}
                    onMove={to => setFiles(movedTo(files, place, to))}
                    onRemove={() => setFiles(files.filter((_, at) => at !== place))}
                  />
                </li>
              );
            })}
          </ol>
        </>
      )}
      {isFilming && (
        <CameraDialog
          title="Photograph the pages"
          pages={files.length}
          onPhoto={photographed}
          onClose={() => setFilming(false)}
        />
      )}
    </Dialog>
  );
}
