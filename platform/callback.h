// A callback belongs to the task that made it, and runs in that task's thread whoever calls it, because that
// is where its program's data are. When the owner is gone, a call does nothing and answers a default value.
#pragma once

#include "platform/handles.h"

#include <functional>
#include <type_traits>
#include <utility>

namespace platform {

Task GetCurrentTask();
// Runs work in the thread of another task and waits for it, like a sent message. False: the task is gone.
bool runInTask(Task task, const std::function<void()> &work);

template<class Signature>
class Callback;

template<class Result, class... Arguments>
class Callback<Result(Arguments...)> {
public:
    Callback() = default;
    Callback(std::nullptr_t) {}
    template<class Procedure>
    requires(!std::is_same_v<std::remove_cvref_t<Procedure>, Callback> &&
             std::is_invocable_r_v<Result, Procedure &, Arguments...>) Callback(Procedure procedure)
        : procedure_(std::move(procedure)), owner_(GetCurrentTask()) {}

    explicit operator bool() const { return static_cast<bool>(procedure_); }
    Task owner() const { return owner_; }

    Result operator()(Arguments... arguments) const {
        if (!procedure_) return Result();
        if (owner_ == GetCurrentTask()) return procedure_(std::forward<Arguments>(arguments)...);
        if constexpr (std::is_void_v<Result>) {
            runInTask(owner_, [&] { procedure_(std::forward<Arguments>(arguments)...); });
        } else {
            Result result{};
            runInTask(owner_, [&] { result = procedure_(std::forward<Arguments>(arguments)...); });
            return result;
        }
    }

private:
    std::function<Result(Arguments...)> procedure_;
    Task owner_;
};

} // namespace platform
