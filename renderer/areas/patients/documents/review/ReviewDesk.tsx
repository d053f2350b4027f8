/*
 * Brings the scan, the list of fields and the assign footer together around one draft. Page
 * summaries, boxes and the problem count are derived from the server copy and the draft, never
 * stored. The scan and the list each keep their own page: choosing a page moves both, entering a
 * field moves only the scan. A field that the list does not show at the moment is reached in two
 * steps, first by listing everything, then by an effect that sets the focus.
 */
import { Alert, NativeSelect } from '@mantine/core';
import { useWindowEvent } from '@mantine/hooks';
import { memo, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { AssignResult, ReviewDocument, ReviewDraft } from '../../services/documentReviewRecord';
import { boxesOn, type FieldPlace, pageSummaries, pagesOf, problemCount } from '../../services/reviewRules';
import { PREVIOUS_UPLOAD_CATEGORIES } from '../../shared/previousUploadCategories';
import { useIsOnline } from '../drafts/connection';
import { AssignFooter } from './assign/AssignFooter';
import { useAssign } from './assign/useAssign';
import { ConflictDialog } from './ConflictDialog';
import { focusField, focusNextProblem, followEnter } from './fieldFocus';
import { ImageCard } from './fields/ImageCard';
import { InstanceCard } from './fields/InstanceCard';
import type { ReviewActions } from './fields/reviewActions';
import { ReviewPatientCard } from './patient/ReviewPatientCard';
import { ScanPane } from './scan/ScanPane';
import type { ReviewSaving } from './useReviewSaving';

interface ReviewDeskProps {
  documentId: string;
  server: ReviewDocument;
  draft: ReviewDraft;
  locked: boolean;
  saving: ReviewSaving;
  onAssigned: (result: AssignResult) => void;
  onFetchAgain: () => Promise<void>;
}

/**
 * 'page' narrows the list to what belongs to `listedPage`; 'all' does not filter.
 */
type Listed = 'page' | 'all';

/** The paper on the left, what was read from it on the right, and what happens with it below. */
export function ReviewDesk(props: ReviewDeskProps) {
  const { documentId, server, draft, locked, saving, onAssigned, onFetchAgain } = props;
  const { change, save, state, conflict, endConflict, postponeConflict } = saving;
  const online = useIsOnline();
  const assigning = useAssign(documentId, {
    save,
    onResult: onAssigned,
    // The server copy is fetched again because the record may have been written in spite of the
    // failure. A failed fetch is ignored here, since the assign error is already on screen.
    onUncertain: () => void onFetchAgain().catch(() => {}),
  });
  const [page, setPage] = useState(1);
  // The list stays where it is while the scan follows a field to another page.
  const [listedPage, setListedPage] = useState(1);
  const [listed, setListed] = useState<Listed>('all');
  const [active, setActive] = useState<FieldPlace>();
  // A request for focus that has to wait until the whole list is rendered: a certain field, or
  // 'problem' for the next one to correct.
  const [wanted, setWanted] = useState<FieldPlace | 'problem'>();
  const fields = useRef<HTMLDivElement>(null);

  // Choosing page 3 while everything is listed sets both pages to 3 and narrows the list to it.
  // The marked field is dropped, as it may lie on another page.
  const choosePage = (next: number) => {
    setPage(next);
    setListedPage(next);
    setListed('page');
    setActive(undefined);
  };
  // Takes over the page the scan shows now. If the scan has followed a field to page 3 while
  // `listedPage` is still 1, switching to 'page' lists page 3. The callback changes only with
  // `page`, which lets the memoised ListTools skip other renders.
  const list = useCallback(
    (next: Listed) => {
      setListed(next);
      setListedPage(page);
    },
    [page],
  );
  // Built once and kept for the life of the desk. That cannot go stale, because it uses nothing
  // but state setters, which React keeps the same.
  const [actions] = useState<Omit<ReviewActions, 'change'>>(() => ({
    show: setPage,
    enter: (place, at) => {
      setActive(place);
      // Without a page for the field the scan stays where it is.
      if (at) setPage(at);
    },
  }));
  const all = useMemo<ReviewActions>(() => ({ ...actions, change }), [actions, change]);

  const pages = useMemo(() => pageSummaries(server, draft), [server, draft]);
  const boxes = useMemo(() => boxesOn(page, server, draft), [page, server, draft]);
  const count = useMemo(() => problemCount(server, draft), [server, draft]);
  // With `listedPage` 3, an instance on pages [2, 3] is listed and one on [1] is not. An entry
  // whose page is undefined matches no page and shows up only under 'all'.
  const isListed = (found: readonly (number | undefined)[]) => listed === 'all' || found.includes(listedPage);
  const instances = draft.instances.filter(instance => isListed(pagesOf(instance)));
  // The index is taken before filtering, so `place` stays the position in the draft. Of three
  // images on pages 1, 2 and 2, page 2 lists the places 1 and 2, not 0 and 1.
  const images = (draft.extractedImages ?? [])
    .map((image, place) => ({ image, place }))
    .filter(({ image }) => isListed([image.page]));

  // A field that is not in the list yet gets the focus once the whole list is shown.
  useEffect(() => {
    if (!wanted) return;
    if (wanted === 'problem') focusNextProblem(fields.current);
    else focusField(fields.current, wanted);
    // Cleared so that the same request can be made again; setting an equal value would not run the
    // effect.
    setWanted(undefined);
  }, [wanted]);
  // The keyboard begins at the fields, not at the button that closes them.
  useEffect(() => fields.current?.focus({ preventScroll: true }), []);
  // Tries the fields listed now. Only if none of them has a problem is everything listed and the
  // search repeated by the effect above, which tries once and then drops the request.
  const nextProblem = () => {
    if (focusNextProblem(fields.current)) return;
    setListed('all');
    setWanted('problem');
  };
  const pickBox = (place: FieldPlace) => {
    if (focusField(fields.current, place)) return;
    setListed('all');
    setWanted(place);
  };
  // Listens in the capture phase, so F8 arrives here before a control inside the page can stop the
  // event.
  useWindowEvent(
    'keydown',
    event => {
      // Only keys pressed inside the review's own content count; elsewhere F8 keeps its usual
      // effect, because preventDefault comes after this check.
      const isHere = event.target instanceof Element && event.target.closest('.rv');
      if (event.key !== 'F8' || locked || !isHere) return;
      event.preventDefault();
      nextProblem();
    },
    { capture: true },
  );

  return (
    <>
      {/* What would be typed now could no longer come into the record. */}
      <div className="rv-body" inert={assigning.busy}>
        <ScanPane
          documentId={documentId}
          server={server}
          draft={draft}
          page={page}
          pages={pages}
          boxes={boxes}
          active={active}
          onPage={choosePage}
          onPickBox={pickBox}
        />
        <section className="rv-templates" aria-label="Filled templates">
          {/* biome-ignore lint/a11y/noStaticElementInteractions: it only leads the focus on from the fields in it */}
          <div ref={fields} data-autofocus tabIndex={-1} className="rv-list" onKeyDown={followEnter}>
            {locked && (
              <Alert color="gray" p="xs">
                Read-only review. Editing and assigning are available to the assigned Admin or Receptionist on
                desktop.
              </Alert>
            )}
            <ReviewPatientCard
              documentId={documentId}
              server={server}
              online={online}
              locked={locked}
              onChanged={onFetchAgain}
            />
            <ListTools
              category={draft.documentCategory}
              listed={listed}
              locked={locked}
              change={change}
              onList={list}
            />
            {images.map(({ image, place }) => (
              <ImageCard
                key={image.imageId ?? place}
                documentId={documentId}
                image={image}
                place={place}
                locked={locked}
                actions={all}
              />
            ))}
            {instances.length + images.length === 0 && (
              <EmptyState
                size="small"
                type="documents"
                title="Nothing was found on this page. Check the scan to make sure nothing was missed."
              />
            )}
            {instances.map(instance => (
              <InstanceCard
                key={instance.instanceId}
                server={server}
                instance={instance}
                locked={locked}
                actions={all}
              />
            ))}
          </div>
        </section>
      </div>
      {!locked && (
        <AssignFooter
          assigning={assigning}
          online={online}
          save={save}
          problemCount={count}
          saveState={state}
          patientChoice={server.patientChoice}
          onNextProblem={nextProblem}
        />
      )}
      {conflict && (
        <ConflictDialog
          documentId={documentId}
          revision={conflict.revision}
          onClose={postponeConflict}
          onSettled={endConflict}
        />
      )}
    </>
  );
}

interface ListToolsProps {
  /**
   * Missing or empty is displayed as 'other', but the draft gets a category only when somebody
   * chooses one.
   */
  category?: string;
  listed: Listed;
  locked: boolean;
  change: ReviewSaving['change'];
  onList: (listed: Listed) => void;
}

const LISTED: { value: Listed; label: string }[] = [
  { value: 'page', label: 'This page' },
  { value: 'all', label: 'All pages' },
];

const ListTools = memo(function ListTools({ category, listed, locked, change, onList }: ListToolsProps) {
  return (
    <div className="rv-list-tools">
      <NativeSelect
        label="File this document under"
        disabled={locked}
        data={PREVIOUS_UPLOAD_CATEGORIES}
        value={category || 'other'}
        onChange={event => {
          // Read before `change` is called, because React resets `currentTarget` after the handler
          // and an updater that ran later would not find it.
          const documentCategory = event.currentTarget.value;
          change(before => ({ ...before, documentCategory }));
        }}
      />
      <ViewTabs<Listed> label="What is listed" value={listed} onChange={onList} options={LISTED} />
    </div>
  );
});
