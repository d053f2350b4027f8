/*
 * Uploads boundary files and lists those on the server, where one can be set active or deleted.
 * Three actions, for upload, activation and deletion, share one line of outcome and one list,
 * which is handed to each of them for reloading. Every action is run through start, which wipes
 * the former outcome first; activation of an unreadable file and every deletion ask for a word of
 * confirmation before that.
 */
import { Button, FileInput, Group, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { type ShapefileRecord, shapefileOf } from '../services/shapefile';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from '../shared/useGeoScope';
import './surveillance-settings.css';

/**
 * The names are both the keys of the form state and the keys sent with the upload. The constant
 * assertion keeps them as literal types, so that fields[name] is checked by the compiler.
 */
const FIELDS = [
  ['districtFieldName', 'District field'],
  ['regionFieldName', 'Region field'],
  ['subDistrictFieldName', 'Sub-district field'],
  ['facilityFieldName', 'Facility field'],
] as const;
/**
 * The empty state of the four inputs, used at the start and again after an upload. It must have a
 * key for each entry of FIELDS, or that input would start without a value.
 */
const NO_FIELDS = {
  districtFieldName: '',
  regionFieldName: '',
  subDistrictFieldName: '',
  facilityFieldName: '',
};

interface ShapefileCardProps {
  file: ShapefileRecord;
  busy: boolean;
  onActivate: () => void;
  onDelete: () => void;
}

/** One file of boundaries: what it is, and whether the maps are drawn with it. */
export function ShapefileCard({ file, busy, onActivate, onDelete }: ShapefileCardProps) {
  // Kilobytes with one decimal: 1536 bytes read 1.5, and an empty file reads 0.0. Only an unknown
  // size gives the dash, hence the comparison with undefined and not a test for falsy.
  const size = file.sizeBytes === undefined ? '—' : (file.sizeBytes / 1024).toFixed(1);
  // The buttons are drawn only for a file that is not current, so the active one can be neither
  // set active again nor deleted from here; another has to take its place first.
  return (
    <li className="st-shape" data-current={file.isCurrent || undefined}>
      <div>
        <b>{file.originalName}</b>
        {file.countryCode && <Tag>{file.countryCode.toUpperCase()}</Tag>}
        {file.isCurrent && <StateTag>ACTIVE</StateTag>}
        {file.error && <Tag color="critical">Parse Error</Tag>}
      </div>
      <small>
        {`${size} KB · Districts: ${file.districts?.length ?? '—'} · Features: ${file.featureCount ?? '—'}`}
        {` · Uploaded ${formatDay(file.createdAt)}`}
        {file.parsedAt && ` · Parsed ${formatDay(file.parsedAt)}`}
      </small>
      {file.error && <p className="st-error">Error: {file.error}</p>}
      {!file.isCurrent && (
        <Group gap="xs">
          <Button variant="default" size="xs" disabled={busy} onClick={onActivate}>
            Set Active
          </Button>
          <Button variant="subtle" color="red" size="xs" disabled={busy} onClick={onDelete}>
            Delete
          </Button>
        </Group>
      )}
    </li>
  );
}

/** The boundaries with which the maps of each country are drawn. */
export function ShapefilesTab() {
  const prompt = usePrompt();
  const { countries, countryCode } = useGeoScope();
  // Lower case, as are the values of the options below; otherwise the selection would match none
  // of them. Where the scope names no country, ws stands in.
  const own = (countryCode ?? 'ws').toLowerCase();
  // Takes the own country only at the first render. A change of scope later does not move the
  // selection until an upload resets it.
  const [country, setCountry] = useState(own);
  const [fields, setFields] = useState(NO_FIELDS);
  // Null both before a choice and after the input is cleared; the upload button is disabled then.
  const [file, setFile] = useState<File | null>(null);
  // The sentence about the last success. An error is shown in its place as long as there is one.
  const [said, setSaid] = useState('');

  const files = useLoaded({
    load: async signal => shapefileOf.list(await surveillanceApiClient.listShapefiles({}, { signal })),
  });
  const uploadBoundaryShapefile = useAction(
    async (chosen: File) => {
      // The field names go along as they were typed, empty ones included.
      const answer = await surveillanceApiClient.uploadShapefile(chosen, { countryCode: country, ...fields });
      // The inputs are reset only after the answer has been read. If the upload or the reading
      // throws, file, country and field names stay as they are, ready for another try.
      const { originalName } = shapefileOf.written(answer);
      setFile(null);
      setFields(NO_FIELDS);
      setCountry(own);
      setSaid(`Uploaded "${originalName || chosen.name}" successfully.`);
    },
    { done: false, failed: 'Upload failed', reload: files },
  );
  const activate = useAction(
    async (shape: ShapefileRecord) => {
      // The sentence is set after the await, so a refused activation leaves it empty and only the
      // error shows.
      await surveillanceApiClient.activateShapefile(shape._id);
      setSaid(`"${shape.originalName}" set as active shapefile.`);
    },
    { done: false, failed: 'Failed to activate', reload: files },
  );
  const remove = useAction(
    async (shape: ShapefileRecord) => {
      await surveillanceApiClient.deleteShapefile(shape._id);
      setSaid(`"${shape.originalName}" deleted.`);
    },
    { done: false, failed: 'Failed to delete', reload: files },
  );
  // All three errors are cleared, not just that of the action about to run, because an error goes
  // before a success in the shown line: a failed deletion would otherwise hide the words of the
  // upload that follows. It takes a function, so that the action starts only after the clearing.
  const start = (act: () => unknown) => {
    setSaid('');
    for (const action of [uploadBoundaryShapefile, activate, remove]) action.clearError();
    void act();
  };
  const askActivate = async (shape: ShapefileRecord) => {
    // A file without an error goes through at once, since the left side already settles the
    // condition. Only for one the server could not read is the person asked, with the consequence
    // for the country's maps spelled out.
    const agreed =
      !shape.error ||
      (await prompt.confirm({
        title: `Set "${shape.originalName}" active?`,
        message: `The server could not read this file: ${shape.error}. With it ${shape.countryCode.toUpperCase() || 'its country'} loses its districts on every map.`,
        confirmLabel: 'Set active anyway',
        danger: true,
      }));
    if (agreed) start(() => activate.run(shape));
  };
  // Asks each time, whatever the state of the file. Declining leaves the list, the last sentence
  // and the errors untouched, because start has not run yet.
  const askDelete = async (shape: ShapefileRecord) => {
    const agreed = await prompt.confirm({
      title: 'Delete this shapefile?',
      message: `Delete "${shape.originalName}"? This cannot be undone.`,
      confirmLabel: 'Delete',
      danger: true,
    });
    if (agreed) start(() => remove.run(shape));
  };
  // At most one is shown, in this order. As start clears all of them, what is left comes from
  // actions run since then.
  const error = uploadBoundaryShapefile.error || activate.error || remove.error;
  // While one action runs, the buttons of every card are disabled, so no second activation or
  // deletion can be started from the list meanwhile.
  const busy = uploadBoundaryShapefile.busy || activate.busy || remove.busy;
  // The own country may be missing from this list, or the list may be empty. The select then gets
  // the chosen code as an extra option, so that the current value still has an entry.
  const options = countries.map(({ code, name }) => ({ value: code.toLowerCase(), label: name }));

  return (
    <>
      <PageCard title="Upload boundaries">
        <SimpleGrid cols={2} mb="sm">
          <FileInput
            label="Shapefile"
            placeholder="Choose a file"
            accept=".zip,.shp,.geojson,.json"
            clearable
            value={file}
            onChange={setFile}
          />
          <Select
            label="Country"
            data={options.some(({ value }) => value === country) ? options : [...options, country]}
            allowDeselect={false}
            value={country}
            onChange={value => value && setCountry(value)}
          />
        </SimpleGrid>
        <SimpleGrid cols={4}>
          {FIELDS.map(([name, label]) => (
            <TextInput
              key={name}
              label={label}
              placeholder="Usual name"
              value={fields[name]}
              onChange={event => setFields({ ...fields, [name]: event.currentTarget.value })}
            />
          ))}
        </SimpleGrid>
        <Group mt="md">
          <Button
            disabled={!file}
            loading={uploadBoundaryShapefile.busy}
            onClick={() => file && start(() => uploadBoundaryShapefile.run(file))}
          >
            Upload
          </Button>
          {(error || said) && (
            <Text role={error ? 'alert' : 'status'} size="sm" fw={500} c={error ? 'red.7' : 'green.8'}>
              {error || said}
            </Text>
          )}
        </Group>
      </PageCard>
      <div className="st-next">
        <PageCard title="Shapefiles" count={files.data?.length}>
          <Loaded
            from={files}
            failed="The shapefiles could not be loaded."
            empty="No shapefile was uploaded yet"
          >
            {rows => (
              <ul className="st-shapes">
                {rows.map(shape => (
                  <ShapefileCard
                    key={shape._id}
                    file={shape}
                    busy={busy}
                    onActivate={() => void askActivate(shape)}
                    onDelete={() => void askDelete(shape)}
                  />
                ))}
              </ul>
            )}
          </Loaded>
        </PageCard>
      </div>
    </>
  );
}
