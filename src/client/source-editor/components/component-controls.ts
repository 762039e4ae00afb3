import { CHART_TYPES as LIVE_MDX_CHART_TYPES } from '../../../content/mdx-lite/chart-model.js';
import { DECISION_STATUSES as LIVE_MDX_DECISION_STATUSES } from '../../../content/mdx-lite/status-words.js';
import type { MdxLiteAttributes } from '../../../content/mdx-lite/syntax.js';
import type { ComponentMessageKey } from './live-component-messages.js';

export { LIVE_MDX_CHART_TYPES, LIVE_MDX_DECISION_STATUSES };

interface SelectOption {
  readonly value: string;
  readonly labelKey: ComponentMessageKey;
}

interface ControlOfAttribute {
  readonly id: string;
  readonly attribute: string;
  readonly labelKey: ComponentMessageKey;
}

export interface LiveMdxToolbarToggle extends ControlOfAttribute {
  readonly kind: 'toggle';
  readonly pressed: boolean;
  /** What switching on and off writes; null removes the attribute. */
  readonly enabledValue: string | null;
  readonly disabledValue: string;
}

export interface LiveMdxToolbarSelect extends ControlOfAttribute {
  readonly kind: 'select';
  /** Empty when the tag says nothing, or nothing that is among the options. */
  readonly value: string;
  readonly options: readonly SelectOption[];
  /** Other names of the attribute, which would contradict what is chosen. */
  readonly aliases: readonly string[];
}

/** What a component's toolbar can change about how the component looks. */
export type LiveMdxToolbarControl = LiveMdxToolbarToggle | LiveMdxToolbarSelect;

const wordOf = (value = ''): string => value.trim().toLowerCase();

function tableSwitch(
  id: 'search' | 'freeze' | 'sticky' | 'copy',
  attribute: string,
  written?: string,
): LiveMdxToolbarToggle {
  return {
    kind: 'toggle',
    id,
    attribute,
    labelKey: `datatable.${id}`,
    pressed: /^(?:true|1|yes|on)$/.test(wordOf(written)),
    enabledValue: 'true',
    disabledValue: 'false',
  };
}

const option = (value: string, labelKey: ComponentMessageKey): SelectOption => ({
  value,
  labelKey,
});

function knownWord(written: string | undefined, words: readonly string[]): string {
  const word = wordOf(written);
  return words.includes(word) ? word : '';
}

export function liveMdxToolbarControlDefinitions(
  component: string,
  attributes: MdxLiteAttributes,
): readonly LiveMdxToolbarControl[] {
  const { search, freezeFirstColumn, freeze, stickyHeader, sticky, copyCsv, copy } = attributes;
  switch (component) {
    case 'DataTable':
      return [
        tableSwitch('search', 'search', search),
        tableSwitch('freeze', 'freezeFirstColumn', freezeFirstColumn ?? freeze),
        tableSwitch('sticky', 'stickyHeader', stickyHeader ?? sticky),
        tableSwitch('copy', 'copyCsv', copyCsv ?? copy),
      ];
    case 'Chart':
      return [
        {
          kind: 'select',
          id: 'type',
          attribute: 'type',
          labelKey: 'chart.type',
          value: knownWord(attributes['type'], LIVE_MDX_CHART_TYPES),
          options: [
            option('', 'chart.type.auto'),
            ...LIVE_MDX_CHART_TYPES.map((type) => option(type, `chart.type.${type}`)),
          ],
          aliases: [],
        },
        {
          kind: 'toggle',
          id: 'labels',
          attribute: 'labels',
          labelKey: 'chart.labels',
          pressed: wordOf(attributes['labels']) !== 'none',
          enabledValue: null,
          disabledValue: 'none',
        },
      ];
    case 'DecisionBox':
      return [
        {
          kind: 'select',
          id: 'status',
          attribute: 'status',
          labelKey: 'decision.status',
          value: knownWord(
            attributes['status'] ?? attributes['decisionStatus'],
            LIVE_MDX_DECISION_STATUSES,
          ),
          options: [
            option('', 'decision.status.none'),
            ...LIVE_MDX_DECISION_STATUSES.map((status) =>
              option(status, `decision.status.${status}`),
            ),
          ],
          aliases: ['decisionStatus'],
        },
      ];
    default:
      return [];
  }
}
