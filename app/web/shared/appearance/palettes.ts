/**
 * Holds the palettes on offer and, for each, the colours of its roles in the interface. The id
 * ties the two tables together: `findPalette` looks it up in the list, and `appearanceVariables`
 * uses the id of the palette found to pick its roles. Ids are text with a leading zero, so '4'
 * does not match '04'. A new id needs an entry in both tables. The compiler insists on the roles,
 * but not on the list, and an id absent from the list is shown as 11.
 */
export type PaletteId = '01' | '02' | '03' | '04' | '05' | '06' | '07' | '08' | '09' | '10' | '11';

export interface ThemePalette {
  readonly id: PaletteId;
  readonly name: string;
  /**
   * In the order of the name, which need not put the primary colour first: 01 lists red and then
   * blue, though its primary colour is the blue '#035BC6'.
   */
  readonly colors: readonly [string, string];
  /**
   * Also fills the chat heading when the role `header` is 'brand'.
   */
  readonly primary: string;
  /**
   * Reaches the page as '--companion'. The variable '--accent' takes the role `action` instead:
   * for 02 that is '#B50031', not the '#DECDB7' given here.
   */
  readonly accent: string;
}

/**
 * Stands apart from the list so that `findPalette` has a palette to fall back on that cannot be
 * undefined. Its id is also the one `toAppearance` uses for unknown ids.
 */
const iris: ThemePalette = { id: '11', name: '冷白 × 鸢尾紫', colors: ['#F7F8FC', '#6551F6'], primary: '#6551F6', accent: '#6551F6' };

/** In the order in which they are offered. The names are translated where they are shown. */
export const themePalettes: readonly ThemePalette[] = [
  { id: '01', name: '火鸟红 × 宝石蓝', colors: ['#F0382B', '#035BC6'], primary: '#035BC6', accent: '#F0382B' },
  { id: '02', name: '卡地亚红 × 卡其粉', colors: ['#B50031', '#DECDB7'], primary: '#B50031', accent: '#DECDB7' },
  { id: '03', name: '棕咖 × 月色白', colors: ['#7C4D32', '#E9E5D6'], primary: '#7C4D32', accent: '#E9E5D6' },
  { id: '04', name: '琉璃色 × 鹿角金', colors: ['#2B509F', '#EFCB9B'], primary: '#2B509F', accent: '#EFCB9B' },
  { id: '05', name: '藏蓝 × 芭比粉', colors: ['#163275', '#FC4C79'], primary: '#163275', accent: '#FC4C79' },
  { id: '06', name: '青绿 × 凌霄', colors: ['#14706C', '#EF5D26'], primary: '#14706C', accent: '#EF5D26' },
  { id: '07', name: '浅紫蓝 × 暖橘黄', colors: ['#6866FF', '#FFB464'], primary: '#6866FF', accent: '#FFB464' },
  { id: '08', name: '祖母绿 × 奶茶杏', colors: ['#006B3E', '#E8C8A1'], primary: '#006B3E', accent: '#E8C8A1' },
  { id: '09', name: '钻石宝蓝 × 琉璃金芒', colors: ['#0028FF', '#FED600'], primary: '#0028FF', accent: '#FED600' },
  { id: '10', name: '孔雀蓝 × 月色白', colors: ['#0B7E9E', '#E9E5D6'], primary: '#0B7E9E', accent: '#E9E5D6' },
  iris,
];

/**
 * `find` gives undefined when nothing matches; the fallback spares callers that case.
 */
export const findPalette = (id: PaletteId): ThemePalette => themePalettes.find((palette) => palette.id === id) ?? iris;

/**
 * Roles let a palette use its colours differently from place to place: 09 has yellow buttons but a
 * blue active tab. A name with `on` is the ink for the fill of the same name, so the two should
 * change together. The values are CSS colours and may be see-through: '#FFFFFF33' is white at 20
 * percent, since 0x33 is 51 of 255. Several of them serve the light mode only, and
 * `appearanceVariables` replaces them in the dark.
 */
export interface ColorRoles {
  /** Buttons and links. */
  readonly action: string;
  /**
   * Pale action colours need dark ink, as '#112039' on the gold '#EFCB9B' of 04.
   */
  readonly onAction: string;
  /** The selected item of the sidebar. */
  readonly nav: string;
  /**
   * Used in both modes, like the fill it stands on.
   */
  readonly onNav: string;
  /** An active filter. */
  readonly filter: string;
  /**
   * Holds in the dark only where `filter` equals `action`; otherwise the common light ink replaces
   * it.
   */
  readonly onFilter: string;
  /**
   * Gives an active filter its outline where the fill is transparent, as in 06. The other palettes
   * leave it transparent.
   */
  readonly filterBorder: string;
  /** The active tab. */
  readonly tab: string;
  /** Soft fill of what is selected. */
  readonly selected: string;
  /**
   * Transparent where the soft fill alone marks the selection; 05, 06 and 07 add a coloured edge.
   */
  readonly selectionEdge: string;
  /** The user's own message. */
  readonly own: string;
  /**
   * For the light mode. In the dark every palette writes its own messages in the common light ink.
   */
  readonly onOwn: string;
  /** Canvas behind the messages. */
  readonly chat: string;
  /** Whether the chat heading takes the brand colour. */
  readonly header: 'brand' | 'surface';
  /** Counts of what is unread. */
  readonly unread: string;
  /**
   * Used in both modes. The yellow and orange counts of 04, 07 and 09 take dark ink.
   */
  readonly onUnread: string;
  /** Chips of linked items. */
  readonly linked: string;
  /**
   * For the light mode; in the dark all palettes share '#cbd5e1'.
   */
  readonly linkedInk: string;
  /**
   * Chips with a transparent fill, as in 05, 07, 08 and 10, are held together by this border. 06
   * has both a fill and a border.
   */
  readonly linkedBorder: string;
}

/**
 * The record type makes the compiler demand every role for every id, so the lookup by palette id
 * needs no fallback. Only 10 sets `header` to 'brand', which gives its chat heading the primary
 * colour in both modes.
 */
export const paletteColorRoles: Readonly<Record<PaletteId, ColorRoles>> = {
  '01': {
    action: '#F0382B',
    onAction: '#FFFFFF',
    nav: '#F0382B',
    onNav: '#FFFFFF',
    filter: '#F0382B',
    onFilter: '#FFFFFF',
    filterBorder: 'transparent',
    tab: '#F0382B',
    selected: '#FFF0F3',
    selectionEdge: 'transparent',
    own: '#D6E9FF',
    onOwn: '#2D3655',
    chat: '#FFFFFF',
    header: 'surface',
    unread: '#F0382B',
    onUnread: '#FFFFFF',
    linked: '#E4F1FC',
    linkedInk: '#035BC6',
    linkedBorder: 'transparent',
  },
  '02': {
    action: '#B50031',
    onAction: '#FFFFFF',
    nav: '#FFFFFF33',
    onNav: '#FFFFFF',
    filter: '#B50031',
    onFilter: '#FFFFFF',
    filterBorder: 'transparent',
    tab: '#B50031',
    selected: '#F9ECEF',
    selectionEdge: 'transparent',
    own: '#F5DADC',
    onOwn: '#2D3655',
    chat: '#F5F5F5',
    header: 'surface',
    unread: '#B50031',
    onUnread: '#FFFFFF',
    linked: '#F0F0F1',
    linkedInk: '#101B34',
    linkedBorder: 'transparent',
  },
  '03': {
    action: '#7C4D32',
    onAction: '#FFFFFF',
    nav: '#FFFFFF33',
    onNav: '#FFFFFF',
    filter: '#EFE3DA',
    onFilter: '#6A3F26',
    filterBorder: 'transparent',
    tab: '#7C4D32',
    selected: '#F7F0EA',
    selectionEdge: 'transparent',
    own: '#EFE5DC',
    onOwn: '#2D3655',
    chat: '#FFFFFF',
    header: 'surface',
    unread: '#D9483B',
    onUnread: '#FFFFFF',
    linked: '#F4EFEA',
    linkedInk: '#5C3620',
    linkedBorder: 'transparent',
  },
  '04': {
    action: '#EFCB9B',
    onAction: '#112039',
    nav: '#EFCB9B',
    onNav: '#163275',
    filter: '#FAEAD4',
    onFilter: '#112039',
    filterBorder: 'transparent',
    tab: '#2B509F',
    selected: '#FFF5E8',
    selectionEdge: 'transparent',
    own: '#F7DFBA',
    onOwn: '#2D3655',
    chat: '#FCFDFF',
    header: 'surface',
    unread: '#E9AD59',
    onUnread: '#112039',
    linked: '#EFCB9B',
    linkedInk: '#112039',
    linkedBorder: 'transparent',
  },
  '05': {
    action: '#FC4C79',
    onAction: '#FFFFFF',
    nav: '#FC4C79',
    onNav: '#FFFFFF',
    filter: '#FC4C79',
    onFilter: '#FFFFFF',
    filterBorder: 'transparent',
    tab: '#FC4C79',
    selected: '#F0F4FF',
    selectionEdge: '#FC4C79',
    own: '#FC4C79',
    onOwn: '#FFFFFF',
    chat: '#FFFFFF',
    header: 'surface',
    unread: '#FC4C79',
    onUnread: '#FFFFFF',
    linked: 'transparent',
    linkedInk: '#163275',
    linkedBorder: '#DDE6F3',
  },
  '06': {
    action: '#EF5D26',
    onAction: '#FFFFFF',
    nav: '#EF5D26',
    onNav: '#FFFFFF',
    filter: 'transparent',
    onFilter: '#C44316',
    filterBorder: '#EF5D26',
    tab: '#EF5D26',
    selected: '#F0F7FA',
    selectionEdge: '#EF5D26',
    own: '#D9F8F0',
    onOwn: '#2D3655',
    chat: '#FFFFFF',
    header: 'surface',
    unread: '#EF5D26',
    onUnread: '#FFFFFF',
    linked: '#FFF4EE',
    linkedInk: '#C44316',
    linkedBorder: '#EF5D26',
  },
  '07': {
    action: '#FFB464',
    onAction: '#112039',
    nav: '#FFB464',
    onNav: '#112039',
    filter: '#FFE4C6',
    onFilter: '#984713',
    filterBorder: 'transparent',
    tab: '#6866FF',
    selected: '#FFF2E5',
    selectionEdge: '#FFB464',
    own: '#FFEAD6',
    onOwn: '#2D3655',
    chat: '#FFFFFF',
    header: 'surface',
    unread: '#F98436',
    onUnread: '#112039',
    linked: 'transparent',
    linkedInk: '#101B34',
    linkedBorder: '#DDE6F3',
  },
  '08': {
    action: '#006B3E',
    onAction: '#FFFFFF',
    nav: '#FFFFFF33',
    onNav: '#FFFFFF',
    filter: '#006B3E',
    onFilter: '#FFFFFF',
    filterBorder: 'transparent',
    tab: '#006B3E',
    selected: '#EAF2EE',
    selectionEdge: 'transparent',
    own: '#006B3E',
    onOwn: '#FFFFFF',
    chat: '#FAF9F6',
    header: 'surface',
    unread: '#006B3E',
    onUnread: '#FFFFFF',
    linked: 'transparent',
    linkedInk: '#006B3E',
    linkedBorder: '#006B3E',
  },
  '09': {
    action: '#FED600',
    onAction: '#08152A',
    nav: '#FED600',
    onNav: '#0028FF',
    filter: '#0028FF',
    onFilter: '#FFFFFF',
    filterBorder: 'transparent',
    tab: '#0028FF',
    selected: '#FFF8D6',
    selectionEdge: 'transparent',
    own: '#E3E9FF',
    onOwn: '#2D3655',
    chat: '#FFFFFF',
    header: 'surface',
    unread: '#FED600',
    onUnread: '#08152A',
    linked: '#DDE7FF',
    linkedInk: '#0028FF',
    linkedBorder: 'transparent',
  },
  '10': {
    action: '#0B7E9E',
    onAction: '#FFFFFF',
    nav: '#FFFFFF33',
    onNav: '#FFFFFF',
    filter: '#0B7E9E',
    onFilter: '#FFFFFF',
    filterBorder: 'transparent',
    tab: '#0B7E9E',
    selected: '#EAF5F7',
    selectionEdge: 'transparent',
    own: '#E9E5D6',
    onOwn: '#2D3655',
    chat: '#E6F4F6',
    header: 'brand',
    unread: '#FF3B43',
    onUnread: '#FFFFFF',
    linked: 'transparent',
    linkedInk: '#0B7E9E',
    linkedBorder: '#0B7E9E',
  },
  '11': {
    action: '#6551F6',
    onAction: '#FFFFFF',
    nav: '#EEEBFF',
    onNav: '#6551F6',
    filter: '#EEEBFF',
    onFilter: '#6551F6',
    filterBorder: 'transparent',
    tab: '#6551F6',
    selected: '#EEEBFF',
    selectionEdge: 'transparent',
    own: '#EEEBFF',
    onOwn: '#222438',
    chat: '#F7F8FC',
    header: 'surface',
    unread: '#6551F6',
    onUnread: '#FFFFFF',
    linked: '#EEEBFF',
    linkedInk: '#6551F6',
    linkedBorder: 'transparent',
  },
};
