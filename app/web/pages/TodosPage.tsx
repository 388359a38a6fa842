import { TodoList } from '#web/features/profile/todos/TodoList.tsx';
import { ProfileSubpage } from './ProfileSubpage.tsx';

const TodosPage = () => (
  <ProfileSubpage text="聊天转来的事项，完成或撤销后不再计入待办。">
    <TodoList />
  </ProfileSubpage>
);

export default TodosPage;
