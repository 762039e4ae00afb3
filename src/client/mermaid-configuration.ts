import type { MermaidConfig } from 'mermaid';

export const MERMAID_MAX_SOURCE_LENGTH = 100_000;

interface MermaidPalette {
  readonly background: string;
  readonly border: string;
  readonly text: string;
  readonly muted: string;
  readonly primary: string;
  readonly secondary: string;
  readonly tertiary: string;
}

const LIGHT_PALETTE: MermaidPalette = {
  background: '#ffffff',
  border: '#dee2e8',
  text: '#1e232b',
  muted: '#66707e',
  primary: '#f7f9fc',
  secondary: '#ebf2ff',
  tertiary: '#fff7ed',
};

const DARK_PALETTE: MermaidPalette = {
  background: '#191b1e',
  border: '#3a3e45',
  text: '#eef0f3',
  muted: '#a4abb5',
  primary: '#26292e',
  secondary: '#1e2f4c',
  tertiary: '#37271d',
};

/** Colours of mind maps, timelines, branches and pies: derived from dark surfaces they are black. */
const DARK_SERIES = Object.fromEntries(
  `#486da0 #a7534b #36775c #a2499b #507635 #6860b8 #85663c #37747a #a94c73 #36793c #8a53b2 #6a7032`
    .split(' ')
    .flatMap((color, index) => [
      [`cScale${index}`, color],
      [`git${index}`, color],
      [`pie${index + 1}`, color],
    ]),
);

const isDark = (theme: string) => theme.toLowerCase() === 'dark';

export function mermaidConfiguration(
  theme = 'light',
  { layout }: { readonly layout?: string | undefined } = {},
): MermaidConfig {
  const palette = isDark(theme) ? DARK_PALETTE : LIGHT_PALETTE;
  return {
    startOnLoad: false,
    securityLevel: 'strict',
    suppressErrorRendering: true,
    maxTextSize: MERMAID_MAX_SOURCE_LENGTH,
    theme: 'base',
    fontFamily:
      'Inter, ui-sans-serif, system-ui, -apple-system, BlinkMacSystemFont, Segoe UI, sans-serif',
    flowchart: {
      curve: 'basis',
      htmlLabels: true,
      nodeSpacing: 34,
      rankSpacing: 52,
      useMaxWidth: true,
    },
    sequence: { useMaxWidth: true },
    themeVariables: {
      background: palette.background,
      primaryColor: palette.primary,
      primaryTextColor: palette.text,
      primaryBorderColor: palette.border,
      secondaryColor: palette.secondary,
      tertiaryColor: palette.tertiary,
      lineColor: palette.muted,
      textColor: palette.text,
      titleColor: palette.text,
      mainBkg: palette.primary,
      nodeBorder: palette.border,
      clusterBkg: palette.background,
      clusterBorder: palette.border,
      edgeLabelBackground: palette.background,
      fontSize: '14px',
    },
    ...(layout && { layout }),
  };
}

/** With what Mermaid derives from the palette so that it cannot be read. */
export function readableConfiguration(theme = 'light', layout?: string): MermaidConfig {
  const configuration = mermaidConfiguration(theme, { layout });
  const palette = isDark(theme) ? DARK_PALETTE : LIGHT_PALETTE;
  return {
    ...configuration,
    // One that the source names brings words for its own ground, and is drawn on that of the page.
    secure: ['theme'],
    // Else it is drawn as wide as the window, and its texts are tiny in the document.
    gantt: { useWidth: 1000 },
    themeVariables: {
      ...configuration.themeVariables,
      // Derived, these are light in both themes, where the texts on them are not dark in both.
      rowOdd: palette.background,
      activeTaskBkgColor: palette.secondary,
      doneTaskBkgColor: palette.border,
      critBkgColor: palette.tertiary,
      ...(isDark(theme) && DARK_SERIES),
    },
  };
}
