/*
 * Shows one picture found on the paper, with the category it is filed under and the date it was
 * taken. The preview is fetched through useReviewFile, while both inputs send a changeImage for
 * this card's place in the draft through actions.change and show whatever the next image prop
 * holds. A click on the preview asks for the page that the picture came from.
 */
import { NativeSelect, Text, TextInput } from '@mantine/core';
import { memo } from 'react';
import type { ExtractedImage } from '../../../services/documentReviewRecord';
import { takenAtProblem } from '../../../services/reviewRules';
import { PREVIOUS_UPLOAD_CATEGORIES } from '../../../shared/previousUploadCategories';
import { changeImage } from '../../drafts/draftRules';
import { imageFile } from '../../drafts/reviewFiles';
import { isPicture, pictureAddress, useReviewFile } from '../useReviewFile';
import type { ReviewActions } from './reviewActions';

interface ImageCardProps {
  documentId: string;
  image: ExtractedImage;
  /** Its place in the draft. */
  place: number;
  /**
   * Locks the two inputs in different ways: the list is disabled, while the date is read-only and
   * can still be focused and copied.
   */
  locked: boolean;
  actions: ReviewActions;
}

/** A picture that was found on the paper, to be filed by itself. */
export const ImageCard = memo(function ImageCard(props: ImageCardProps) {
  const { documentId, image, place, locked, actions } = props;
  const { page, imageId = '', s3Key } = image;
  // A hook has to run in every render, so it is also called for an image without an id, and a
  // missing file ends as "No preview".
  const { file } = useReviewFile(documentId, imageFile(imageId), s3Key);
  // Holds the text of the problem or nothing. A problem takes the place of the hint under the
  // date, so the two are not shown together.
  const problem = takenAtProblem(image);
  return (
    <section className="rv-card rv-image" aria-label={`Image found on page ${page}`}>
      <button type="button" className="rv-thumb" onClick={() => page && actions.show(page)}>
        {file && isPicture(file) ? (
          <img src={pictureAddress(file)} alt={`From page ${page}`} />
        ) : (
          <span>No preview</span>
        )}
      </button>
      <div className="rv-image-fields">
        <Text fw={600} fz="sm">
          Image found on page {page}
        </Text>
        <NativeSelect
          label="File this image under"
          disabled={locked}
          data={PREVIOUS_UPLOAD_CATEGORIES}
          value={image.suggestedCategory || 'other'}
          onChange={event =>
            actions.change(changeImage(place, { suggestedCategory: event.currentTarget.value }))
          }
        />
        <TextInput
          label="Date taken"
          placeholder="dd/mm/yyyy"
          description={problem ? undefined : 'Scans are listed by this date so progress can be followed.'}
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          readOnly={locked}
          value={image.takenAt ?? ''}
          error={problem}
          onChange={event => actions.change(changeImage(place, { takenAt: event.currentTarget.value }))}
        />
      </div>
    </section>
  );
});
