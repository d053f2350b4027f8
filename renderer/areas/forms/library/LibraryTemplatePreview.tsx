/*
 * Shows in a read-only dialog what a library template asks. The template is fetched by its id; its
 * name and version feed the title, and the description and sections are drawn from the same loaded
 * data. Each section lists the labels of its fields, with a star for required ones and the option
 * labels in brackets. Headings and static text are left out because they ask nothing.
 */
import { Button } from '@mantine/core';
import { IconLock } from '@tabler/icons-react';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { customFormsService } from '../services/customFormsService';
import { fieldsOfSection } from '../services/formRules';

interface LibraryTemplatePreviewProps {
  templateId: string;
  onClose: () => void;
}

/**
 * Sections with these keys are dropped from the preview; the closing line about record details
 * speaks for what forms get automatically.
 */
const BY_ITSELF = new Set(['patient_identification', 'std_form_core']);

/** What a template asks. */
export function LibraryTemplatePreview({ templateId, onClose }: LibraryTemplatePreviewProps) {
  const template = useLoaded({
    choice: [templateId],
    load: () => customFormsService.libraryTemplate(templateId),
  });
  // Before the load ends the title is plain "Template". The version is tested against undefined,
  // not for truth, so a template named Pain at version 2 reads "Pain · version 2" and a version 0
  // would show too.
  const { name = 'Template', version } = template.data ?? {};
  return (
    <Dialog
      title={version === undefined ? name : `${name} · version ${version}`}
      size={600}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <Loaded from={template} failed="The template could not be loaded.">
        {({ description, definition }) => (
          <>
            <p>{description}</p>
            {definition.sections
              .filter(({ key }) => !BY_ITSELF.has(key))
              .map(({ key, title }) => (
                <section key={key}>
                  <h3>
                    {key.startsWith('std_') && <IconLock size={14} aria-label="Standard block" />} {title}
                  </h3>
                  <ul className="ui-bullets">
                    {fieldsOfSection(definition, key)
                      .filter(({ type }) => type !== 'heading' && type !== 'static_text')
                      .map(({ code, label, required, options }) => (
                        <li key={code}>
                          {label}
                          {required && '*'}
                          {options?.length ? ` (${options.map(option => option.label).join(' / ')})` : ''}
                        </li>
                      ))}
                  </ul>
                </section>
              ))}
            <p>Record details (patient, place, time and recorder) are added to every form automatically.</p>
          </>
        )}
      </Loaded>
    </Dialog>
  );
}
