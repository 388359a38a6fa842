import type { HealthAssessmentAnswers } from '#web/features/health/healthApi.ts';

type Answers = Omit<HealthAssessmentAnswers, 'assessmentNote'>;

type Question = {
  readonly [Key in keyof Answers]: {
    readonly key: Key;
    readonly question: string;
    readonly options: readonly (readonly [value: Answers[Key], label: string])[];
  };
}[keyof Answers];

export const assessmentQuestions: readonly Question[] = [
  {
    key: 'answerSleep',
    question: '最近一晚的睡眠恢复感如何？',
    options: [
      ['good', '恢复充分'],
      ['normal', '一般'],
      ['poor', '明显不足'],
    ],
  },
  {
    key: 'answerExercise',
    question: '最近一天的活动量如何？',
    options: [
      ['high', '比较充足'],
      ['mid', '有一些活动'],
      ['low', '久坐为主'],
    ],
  },
  {
    key: 'answerDiet',
    question: '最近一天的饮食节奏如何？',
    options: [
      ['good', '规律'],
      ['normal', '偶有不规律'],
      ['poor', '明显不规律'],
    ],
  },
  {
    key: 'answerStress',
    question: '当前压力感受如何？',
    options: [
      ['low', '轻松'],
      ['mid', '可以应对'],
      ['high', '压力较高'],
    ],
  },
  {
    key: 'answerFocus',
    question: '当前专注状态如何？',
    options: [
      ['long', '容易专注'],
      ['mid', '一般'],
      ['short', '容易分心'],
    ],
  },
];

export const blankAssessment = {
  answerSleep: '',
  answerExercise: '',
  answerDiet: '',
  answerStress: '',
  answerFocus: '',
  assessmentNote: '',
};

export type AssessmentForm = Readonly<typeof blankAssessment>;

export const unansweredCount = (form: AssessmentForm) =>
  assessmentQuestions.filter(({ key, options }) => !options.some(([value]) => value === form[key])).length;

export const isAnswered = (form: AssessmentForm): form is HealthAssessmentAnswers => unansweredCount(form) === 0;
